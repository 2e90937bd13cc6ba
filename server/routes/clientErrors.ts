import { z } from "zod";
import type { RouteFamily } from "../kernel/api";
import { logForStranger } from "../kernel/strangersLog";

const report = z.object({
  context: z.string().max(500),
  message: z.string().max(2000),
  stack: z.string().max(8000).optional(),
});

/**
 * Failures that a till handled but wants known. They go to the console, where whoever looks after the till reads them.
 */
export const clientErrorRoutes: RouteFamily = (api) => {
  api.open("POST", "/api/client-errors", { body: report }, ({ body }) => {
    // Quoted, so that a report cannot write lines of its own into the log.
    logForStranger(`Till: ${JSON.stringify(body.context)} ${JSON.stringify(body.message)}`);
  });
};
