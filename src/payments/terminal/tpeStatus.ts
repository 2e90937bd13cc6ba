import * as z from "zod/mini";
import { createStore } from "zustand/vanilla";
import { getClient } from "@/core/http/client";
import { asRecord } from "@/core/lib/json";
import { describeIssues } from "@/core/lib/validation";
import { isTpeConnected } from "@/core/payments/paymentRules";
import { onLogout } from "@/core/session/restaurantSession";
import { tr } from "@/i18n";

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

  const { message } = result.data;
  return message ? { ...result.data, message: tr(message) } : result.data;
}

/** Whether the till can charge a card itself now. */
export const isIntegratedCardReady = (status: TpeStatus | null): boolean => isTpeConnected(status);

/** What the card button says of the terminal. */
export function integratedCardStatusLabel(status: TpeStatus | null): string {
  if (status && isIntegratedCardReady(status)) return tr("{{p0}} pret", { p0: tr(status.displayName || "TPE") });
  if (status?.provider === "manual") return tr("TPE integre non configure");
  return status?.message || tr("TPE indisponible");
}

/** The terminal as last heard of; null when nobody can tell. */
export const tpeStatusStore = createStore<{ status: TpeStatus | null }>()(() => ({ status: null }));
onLogout(() => tpeStatusStore.setState({ status: null }));

/** Asks now. A terminal whose state cannot be read counts as absent. */
export async function refreshTpeStatus(): Promise<TpeStatus | null> {
  const status = await getTpeStatus().catch(() => null);
  tpeStatusStore.setState({ status });
  return status;
}
