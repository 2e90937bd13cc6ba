import * as z from "zod/mini";
import { getClient } from "@/core/http/client";
import { asRecord } from "@/core/lib/json";
import { describeIssues } from "@/core/lib/validation";

const tpeStatusSchema = z.looseObject({
  /** "manual": the amount is keyed into the terminal by hand. */
  provider: z.string(),
  displayName: z.string(),
  connected: z.boolean(),
  message: z.optional(z.string()),
});

export type TpeStatus = z.infer<typeof tpeStatusSchema>;

/** Whether the card terminal is there and ready. */
export async function getTpeStatus(): Promise<TpeStatus> {
  const { data } = await getClient().get<unknown>("/api/admin/tpe/status");
  const result = tpeStatusSchema.safeParse(asRecord(data).data);
  if (!result.success) throw new Error(`Statut TPE invalide: ${describeIssues(result.error)}`);
  return result.data;
}
