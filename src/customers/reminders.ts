import { getClient } from "@/core/http/client";
import { asList, asRecord, toNumber } from "@/core/lib/json";
import type { NotifKind } from "@/core/notify/notif";
import { tr } from "@/i18n";

const MAX_REMINDERS = 50;

export interface ReminderAnswer {
  sent: number;
  skipped: Array<{ reason: string }>;
}

export interface ReminderResult {
  text: string;
  tone: Extract<NotifKind, "success" | "warning" | "error">;
}

/** Reminds the customers of orders that wait for their money. */
export async function sendCustomerReminders(orderIds: readonly string[]): Promise<ReminderAnswer> {
  const { data } = await getClient().post<unknown>("/api/admin/customer-reminders", {
    orderIds: orderIds.slice(0, MAX_REMINDERS),
  });
  const { sent, skipped } = asRecord(data);
  return { sent: toNumber(sent), skipped: asList(skipped) as ReminderAnswer["skipped"] };
}

export function describeReminderResult({ sent, skipped }: ReminderAnswer): ReminderResult {
  const unreachable = skipped.filter(({ reason }) => reason === "NO_CHANNEL").length;

  if (sent === 0) {
    return {
      tone: "error",
      text:
        unreachable > 0
          ? tr("Aucune relance envoyée : clients sans téléphone ou e-mail, ou envoi non configuré.")
          : tr("Aucune relance envoyée."),
    };
  }

  const count = sent > 1 ? tr("{{p0}} relances envoyées", { p0: sent }) : tr("{{p0}} relance envoyée", { p0: sent });
  if (unreachable === 0) return { tone: "success", text: count };

  return {
    tone: "warning",
    text: tr("{{p0}} · {{p1}} client{{p2}} sans contact joignable", {
      p0: count,
      p1: unreachable,
      p2: unreachable > 1 ? "s" : "",
    }),
  };
}
