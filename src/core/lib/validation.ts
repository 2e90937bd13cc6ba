import type { z } from "zod";

/** Every problem of a refused record as "path.to.field: message", joined by "; ". */
export const describeIssues = (error: z.ZodError): string =>
  error.issues.map((issue) => `${issue.path.join(".")}: ${issue.message}`).join("; ");
