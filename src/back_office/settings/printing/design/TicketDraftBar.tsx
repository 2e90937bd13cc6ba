import { useRef } from "react";
import { tr } from "@/i18n";
import { cn, ds, POSButton, useHandAtRest } from "@/ui/kit";
import type { TicketDraft } from "./useTicketDraft";

/** Stays in sight while the ticket is being edited. */
export function TicketDraftBar({ draft }: { draft: TicketDraft }) {
  return draft.isDirty ? <DraftBar draft={draft} /> : null;
}

function DraftBar({ draft: { save, discard } }: { draft: TicketDraft }) {
  const bar = useRef<HTMLElement>(null);
  const isAtRest = useHandAtRest(bar);

  return (
    <section
      ref={bar}
      aria-label={tr("Personnalisation du ticket")}
      className={cn(
        "sticky top-2 z-20 flex flex-wrap items-center gap-3 rounded-lg border border-border bg-surface/95 p-3 shadow-float backdrop-blur-md",
        !isAtRest && "invisible",
      )}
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
    </section>
  );
}
