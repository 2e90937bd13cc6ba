import { startServer } from "../../server/server";

// A process of its own, as in a restaurant: whoever measures it must not hold it up.
const server = await startServer({ dataDir: process.env.DATA_DIR ?? "", port: 0 });
process.on("message", (asked) =>
  process.send?.(asked === "works" ? server.context.store.restaurants("long-work").length : process.memoryUsage().rss),
);
process.on("SIGTERM", () => void server.close().then(() => process.exit(0)));
process.send?.(server.url);
server.settle();
