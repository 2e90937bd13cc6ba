import { failedAnswer } from "@/core/http/failures";
import { asRecord } from "@/core/lib/json";

/** The record that already has the name, when that is why the server refused. */
export function getDuplicateNameConflict(error: unknown): { name: string } | null {
  const { status, body } = failedAnswer(error);
  if (status !== 409 || body.error !== "DUPLICATE_NAME") return null;
  const name = asRecord(body.product).name ?? asRecord(body.item).name;
  return typeof name === "string" && name !== "" ? { name } : null;
}
