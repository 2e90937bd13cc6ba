import { playEvening, type Trouble } from "./evening";

/** One evening with everything that can go wrong once: `npx tsx bench/evening/main.ts [seed] [guests]`. */
const [seed = 21, guests = 160] = process.argv.slice(2).map(Number);

const troubles: Readonly<Record<string, Trouble>> = {
  A0012: "networkCut",
  A0031: "kitchenOff",
  A0043: "kitchenJam",
  B0023: "secondWindow",
};

const problems = await playEvening({ seed, guests, troubles, log: console.log });
for (const problem of problems) console.log(`- ${problem}`);
console.log(problems.length === 0 ? "The money, the orders and the tickets agree." : `${problems.length} disagreements`);
process.exit(problems.length === 0 ? 0 : 1);
