import { config } from "zod/mini";
import type { $ZodError } from "zod/v4/core";
import english from "zod/v4/locales/en.js";

// Set before the first schema is built, since whoever builds one imports this file. The page's content policy
// forbids compiling schemas at run time: a mere try would be reported as an attack.
config({ ...english(), jitless: typeof document !== "undefined" });

/** Every problem of a refused record as "path.to.field: message", joined by "; ". */
export const describeIssues = (error: $ZodError): string => error.issues.map((issue) => `${issue.path.join(".")}: ${issue.message}`).join("; ");
