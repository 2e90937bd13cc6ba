import { asRecord, asText } from "@/core/lib/json";
import { tr } from "@/i18n";

/** What the two directions of a cash movement are called: on their tab, and as what is being recorded. */
export const movementTypeLabels = (type: string): { tab: string; action: string } =>
  type === "OUT"
    ? { tab: tr("Sortie (−)"), action: tr("sortie de caisse") }
    : { tab: tr("Entrée (+)"), action: tr("entrée en caisse") };

const MOTIFS: ReadonlySet<string> = new Set([
  "Achat marchandises",
  "Fournitures",
  "Retrait coffre",
  "Remboursement client",
  "Autre",
  "Apport de monnaie",
  "Fond de caisse",
]);

/** Written by the server with the order's number; the longer forms come first. */
const DEPOSIT_REASONS = [
  { pattern: /^Acompte imputé commande (.+)$/, text: "Acompte imputé commande {{p0}}" },
  { pattern: /^Acompte rendu commande (.+)$/, text: "Acompte rendu commande {{p0}}" },
  { pattern: /^Acompte commande (.+)$/, text: "Acompte commande {{p0}}" },
] as const;

const SEPARATOR = " — ";

function motifText(head: string): string {
  const motif = head.trim();
  if (MOTIFS.has(motif)) return tr(motif);

  for (const { pattern, text } of DEPOSIT_REASONS) {
    const order = pattern.exec(head)?.[1];
    if (order) return tr(text, { p0: order });
  }

  return head;
}

/** A movement's reason is stored in French, "motif — note"; people read the motif in their language. */
export function formatMovementReason(reason: string | null | undefined): string {
  if (!reason) return "";
  const [head = "", ...note] = reason.split(SEPARATOR);
  return [motifText(head), ...note].join(SEPARATOR);
}

/** What to tell the person when the X or Z ticket did not come out. */
export function ticketPrintFailureText(kind: "X" | "Z", failure: unknown): string {
  const { error, message } = asRecord(failure);
  const thrown = failure instanceof Error ? failure.message : undefined;
  const text = [thrown, error, message, failure].map(asText).find(Boolean) ?? "";
  const reason = text.replace(/^Error:\s*/, "").trim() || tr("verifiez l imprimante configuree");
  return tr("Ticket {{p0}} non imprime — {{p1}}", { p0: kind, p1: reason });
}
