import { z } from "zod";
import type { RouteFamily } from "../kernel/api";

const report = z.object({ context: z.string().max(500), message: z.string().max(2000), stack: z.string().max(8000).optional() });

/** Nobody reads more, and anybody may send them: they must not fill the disk that the sales need. */
const LINES_A_MINUTE = 30;

/** Failures that a till handled but wants known. They go to the console, where whoever looks after the till reads them. */
export const clientErrorRoutes: RouteFamily = (api) => {
  let minute = 0;
  let lines = 0;

  api.open("POST", "/api/client-errors", { body: report }, ({ body }) => {
    const thisMinute = Math.floor(performance.now() / 60_000);
    lines = thisMinute === minute ? lines + 1 : 1;
    minute = thisMinute;
    // Quoted, so that a report cannot write lines of its own into the log.
    if (lines <= LINES_A_MINUTE) console.warn(`Till: ${JSON.stringify(body.context)} ${JSON.stringify(body.message)}`);
    else if (lines === LINES_A_MINUTE + 1) console.warn("Till: more reports came in this minute. They are left out.");
  });
};
