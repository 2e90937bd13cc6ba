/*
 * Offers to save or discard the ticket draft, with both actions coming from the draft itself.
 */
import { tr } from "@/i18n";
import { cn, ds, LateBar, POSButton } from "@/ui/kit";
import type { TicketDraft } from "./useTicketDraft";

/** Stays in sight while the ticket is being edited. */
export function TicketDraftBar({ draft: { isDirty, save, discard } }: { draft: TicketDraft }) {
  // Saving and discarding both empty the edits, which makes the draft clean again, so the bar goes
  // away by itself and needs no state of its own.
  if (!isDirty) return null;

  // Discarding asks nothing first: the edits to the receipt and to the order numbers are dropped
  // together.
  return (
    <LateBar
      label={tr("Personnalisation du ticket")}
      className="sticky top-2 z-20 flex flex-wrap items-center gap-3 rounded-lg border border-border bg-surface/95 p-3 shadow-float backdrop-blur-md"
    >
      <div className="min-w-48 flex-1 px-1">
        <p className="flex flex-wrap items-center gap-2 font-semibold text-main">
          {tr("Personnalisation du ticket")}
          <span className={cn(ds.badge.base, ds.badge.warning)}>{tr("Modifications non enregistrees")}</span>
        </p>
        <p className="text-[13px] text-muted">{tr("Les changements restent en brouillon jusqu'a l'enregistrement.")}</p>
      </div>
      <POSButton variant="ghost" onClick={discard}>
        {tr("Annuler")}
      </POSButton>
      <POSButton variant="action" onClick={save}>
        {tr("Enregistrer")}
      </POSButton>
    </LateBar>
  );
}
