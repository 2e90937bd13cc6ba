import { measureBoard } from "./board";
import { judge, readBudgets } from "./figures";
import { measureOfflineSales } from "./offlineSales";
import { measurePricing } from "./pricing";
import { measureRegister } from "./register";
import { measureScrolling } from "./scrolling";
import { measureTable } from "./table";
import { startLargeTill } from "./till";

const pricing = measurePricing();
const till = await startLargeTill();
let isMet = true;

try {
  const figures = {
    ...pricing,
    ...(await measureRegister(till)),
    ...(await measureTable(till, 60)),
    ...(await measureTable(till, 120)),
    ...(await measureScrolling(till)),
    ...(await measureOfflineSales(till)),
    ...(await measureBoard(till)),
  };

  for (const { name, budget } of readBudgets()) {
    const figure = judge(budget, figures[name]);
    isMet &&= figure.isMet;
    console.log(`${figure.isMet ? "ok  " : "OVER"}  ${name}: ${figure.text} (budget ${budget})`);
  }
} finally {
  await till.close();
}

process.exitCode = isMet ? 0 : 1;
