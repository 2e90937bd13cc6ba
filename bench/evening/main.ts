import { playEvening, troublesOf } from "./evening";

/** A busy evening in which everything goes wrong that can: `npx tsx bench/evening/main.ts [seed] [guests]`. */
const [seed = 21, guests = 300] = process.argv.slice(2).map(Number);

const problems = await playEvening({ seed, guests, troubles: troublesOf(seed, guests), log: console.log });
for (const problem of problems) console.log(`- ${problem}`);
console.log(problems.length === 0 ? "The money, the orders and the tickets agree." : `${problems.length} disagreements`);
process.exit(problems.length === 0 ? 0 : 1);
