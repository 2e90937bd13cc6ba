import { useState } from "react";
import { useNavigate } from "react-router";
import type { PayAt } from "@/core/orders/orderActs";
import { formatMoney, tr, trPlural } from "@/i18n";
import type { OtherTillsTable } from "@/tables/otherTills/otherTills";
import { payPlace } from "@/tables/otherTills/payPlace";
import { tableTitle } from "@/tables/tableName";
import { ModalShell } from "@/ui/dialogs";
import { ds, POSButton } from "@/ui/kit";
import { useIsShown } from "@/ui/page/useIsShown";

export interface OtherTillDialogProps {
  table: PayAt & Pick<OtherTillsTable, "covers" | "left" | "taken"> & { deviceName?: string };
  query: string;
  onClose: () => void;
}

/**
 * A table that another till serves: whoever goes on with it here takes it with everything that was ordered and paid
 * there.
 */
export function OtherTillDialog({ table, query, onClose }: OtherTillDialogProps) {
  const navigate = useNavigate();
  const isShown = useIsShown();
  const [isBusy, setBusy] = useState(false);
  const { tableName, deviceName, covers, left, taken } = table;
  const place = payPlace(table);

  const takeOver = async () => {
    setBusy(true);
    const address = await place.open();
    if (!isShown.current) return;

    setBusy(false);
    onClose();
    if (address) void navigate(address + query);
  };

  return (
    <ModalShell
      title={tableTitle(tableName)}
      onClose={onClose}
      maxWidth="max-w-md"
      footer={
        <div className={ds.dialogActions}>
          <POSButton variant="secondary" disabled={isBusy} onClick={onClose}>
            {tr("Annuler")}
          </POSButton>
          <POSButton variant="action" disabled={isBusy} onClick={() => void takeOver()}>
            {place.label}
          </POSButton>
        </div>
      }
    >
      <div className="flex flex-col gap-4">
        <p>
          {tr("Ouverte sur {{p0}}", { p0: deviceName || tr("l’autre caisse") })} ·{" "}
          {trPlural(covers, "{{n}} couvert", "{{n}} couverts")}
        </p>
        <dl className="grid grid-cols-[1fr_auto] gap-y-1 rounded-md bg-surface-2 px-4 py-3 tabular-nums">
          {taken > 0 && (
            <>
              <dt className="text-muted">{tr("Déjà payé")}</dt>
              <dd className="text-end">{formatMoney(taken)}</dd>
            </>
          )}
          <dt className="font-semibold">{tr("Reste à payer")}</dt>
          <dd className="text-end font-display text-xl font-bold">{formatMoney(left)}</dd>
        </dl>
        <p className="text-sm text-muted">
          {tr(
            "En la reprenant ici, vous continuez avec tout ce qui y est commandé et payé. L’autre caisse n’encaisse plus cette table.",
          )}
        </p>
      </div>
    </ModalShell>
  );
}
