import { playWaiter } from "./waiterApp";

const url = `http://${process.env.HOST && process.env.HOST !== "0.0.0.0" ? process.env.HOST : "127.0.0.1"}:${process.env.PORT || 3000}`;

playWaiter(process.argv.slice(2), { url, say: (line) => console.log(line) }).catch((error: unknown) => {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
});
