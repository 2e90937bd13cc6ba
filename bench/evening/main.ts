import { PLAIN } from "./serverKind";
import { troublesOf } from "./troubles";
import { playWeek } from "./week";

/**
 * A busy week in which everything goes wrong that can: `npx tsx bench/evening/main.ts [seed] [guests a day] [days]
 * [orders through all doors a day] [plain]`.
 */
const [seed = 21, guests = 16, days = 7, passages = 4] = process.argv
  .slice(2)
  .filter((word) => word !== PLAIN)
  .map(Number);

const problems = await playWeek({
  seed,
  guests,
  days,
  passages,
  troubles: troublesOf(seed, guests * days),
  log: console.log,
});

for (const problem of problems) console.log(`- ${problem}`);
console.log(
  problems.length === 0
    ? "The money, the orders, the stock and the tickets agree."
    : `${problems.length} disagreements`,
);
process.exit(problems.length === 0 ? 0 : 1);
