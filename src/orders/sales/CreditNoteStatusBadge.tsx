import { tr } from "@/i18n";
import type { CreditNote } from "@/payments/credits/creditNotes";
import { cn, ds } from "@/ui/kit";
import { isExpired } from "./creditNoteFigures";

export function CreditNoteStatusBadge({ note }: { note: Pick<CreditNote, "status" | "expiresAt"> }) {
  if (isExpired(note)) return <span className={cn(ds.badge.base, ds.badge.error)}>{tr("Expiré")}</span>;

  return note.status === "ACTIVE" ? (
    <span className={cn(ds.badge.base, ds.badge.success)}>{tr("Actif")}</span>
  ) : (
    <span className={cn(ds.badge.base, ds.badge.neutral)}>{tr("Utilise")}</span>
  );
}
