import { useState } from "react";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { SegmentButton, SegmentedControl } from "@/ui/kit";
import { CreditNoteIssue } from "./CreditNoteIssue";
import { CreditNoteRedeem, type CreditNoteUse } from "./CreditNoteRedeem";

/** Pays with a credit note, or issues one for an order that was paid. */
export function CreditNoteModal({ onApply, onClose }: CreditNoteUse) {
  const { can } = usePermissions();
  const canRedeem = can("process_payment");
  const [isIssuing, setIsIssuing] = useState(!canRedeem);
  // What was typed on one side waits there while the other is looked at.
  const [code, setCode] = useState("");
  const [search, setSearch] = useState("");

  return (
    <ModalShell title={tr("Utiliser un avoir")} onClose={onClose} maxWidth="max-w-md">
      {/* As tall as a validated code needs, so that the dialog stays where it is when the answer comes. */}
      <div className="flex min-h-68 flex-col gap-4">
        {canRedeem && can("issue_credit_note") && (
          <SegmentedControl>
            <SegmentButton active={!isIssuing} onClick={() => setIsIssuing(false)} className="h-11 flex-1 px-3">
              {tr("Utiliser un code")}
            </SegmentButton>
            <SegmentButton active={isIssuing} onClick={() => setIsIssuing(true)} className="h-11 flex-1 px-3">
              {tr("Creer un avoir")}
            </SegmentButton>
          </SegmentedControl>
        )}
        {isIssuing ? (
          <CreditNoteIssue search={search} onSearchChange={setSearch} />
        ) : (
          <CreditNoteRedeem code={code} onCodeChange={setCode} onApply={onApply} onClose={onClose} />
        )}
      </div>
    </ModalShell>
  );
}
