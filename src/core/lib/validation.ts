import { config, type infer as Infer, type ZodMiniType } from "zod/mini";
import type { $ZodError } from "zod/v4/core";
import english from "zod/v4/locales/en.js";

// Set before the first schema is built, since whoever builds one imports this file. The page's content policy
// forbids compiling schemas at run time: a mere try would be reported as an attack.
config({ ...english(), jitless: typeof document !== "undefined" });

/** Every problem of a refused record as "path.to.field: message", joined by "; ". */
export const describeIssues = (error: $ZodError): string =>
  error.issues.map((issue) => `${issue.path.join(".")}: ${issue.message}`).join("; ");

/** The value as its schema describes it, or an error that names the record and what is wrong with it. */
export function checkedRecord<Schema extends ZodMiniType>(name: string, schema: Schema, value: unknown): Infer<Schema> {
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  throw new Error(`${name} invalide: ${describeIssues(result.error)}`);
}
