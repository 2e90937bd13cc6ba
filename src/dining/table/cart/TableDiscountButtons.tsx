import { Percent, TicketPercent } from "lucide-react";
import { useState } from "react";
import { useStore } from "zustand";
import type { LineDiscount, OrderDiscount } from "@/core/orders/order";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatMoney, tr } from "@/i18n";
import { CreditNoteModal } from "@/payments/customer/CreditNoteModal";
import type { ItemSelection } from "@/payments/discounts/discountItems";
import { OrderDiscountModal } from "@/payments/discounts/OrderDiscountModal";
import { useLineDiscountRights } from "@/payments/discounts/useLineDiscountRights";
import { QuickAction } from "@/register/cart/panel/QuickAction";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { unpaidQuantity } from "@/tables/rules/lines";
import { moneyInHand } from "@/tables/rules/money";
import { acceptCreditNote, pushTableDiscount } from "@/tables/server/tableDiscount";
import { grantedNow } from "@/tables/store/staff";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { tellPrices } from "../../shared/tellPrices";
import { discountDishes } from "../discountDishes";

export interface TableDiscountButtonsProps {
  tableId: string;
  session: TableSession;
  /** All lines of the table. */
  total: number;
}

/**
 * What is taken off the whole table: a discount, or a credit note. Both would change what guests who paid already owed.
 */
export function TableDiscountButtons({ tableId, session, total }: TableDiscountButtonsProps) {
  const [dialog, setDialog] = useState<"discount" | "credit-note" | null>(null);
  const [isBusy, setBusy] = useState(false);
  const { anyLine } = useLineDiscountRights();
  const { can } = usePermissions();
  const takesCreditNotes = useStore(deviceSettingsStore, (state) => state.paymentMethods.creditNote);
  const mayUseCreditNotes = can("process_payment") || can("issue_credit_note");
  const { discount, creditNote } = session;
  const isPartlyPaid = moneyInHand(session) > 0;
  const isBlocked = isPartlyPaid || total <= 0;
  const close = () => setDialog(null);
  const { setSessionDiscount, setSessionCreditNote } = tableStore.getState();

  const applyToTable = (chosen: OrderDiscount | null) => {
    const next = grantedNow(chosen);
    setSessionDiscount(tableId, next);
    close();
    // At once: whoever is at the till a moment later may have no right to give it.
    void pushTableDiscount(tableId, next).then(tellPrices);
  };

  const applyToItems = async (selection: ItemSelection, next: LineDiscount | null) => {
    setBusy(true);
    const isDone = await discountDishes(tableId, selection, next);
    setBusy(false);
    if (isDone) close();
  };

  const discountLabel =
    discount && (discount.type === "percent" ? `${discount.value} %` : formatMoney(discount.value, { compact: true }));

  return (
    <>
      {anyLine && (
        <QuickAction
          title={isBlocked && isPartlyPaid ? tr("Un paiement partiel a déjà été reçu") : tr("Remise sur la table")}
          icon={Percent}
          isOn={Boolean(discount)}
          label={discountLabel ?? tr("Remise")}
          disabled={isBlocked}
          onClick={() => setDialog("discount")}
        />
      )}
      {takesCreditNotes && mayUseCreditNotes && (
        <QuickAction
          title={creditNote ? tr("Retirer l’avoir") : tr("Utiliser ou creer un avoir")}
          icon={TicketPercent}
          isOn={Boolean(creditNote)}
          label={creditNote ? `${tr("Avoir")} ${creditNote.code}` : tr("Avoir")}
          disabled={isBlocked && !creditNote}
          onClick={() => (creditNote ? setSessionCreditNote(tableId, null) : setDialog("credit-note"))}
        />
      )}
      {dialog === "discount" && (
        <OrderDiscountModal
          current={discount}
          total={total}
          items={session.items.filter((line) => unpaidQuantity(line) > 0)}
          itemsBusy={isBusy}
          onApply={applyToTable}
          onApplyItems={(selection, next) => void applyToItems(selection, next)}
          onClose={close}
        />
      )}
      {dialog === "credit-note" && (
        <CreditNoteModal
          onApply={(available, code) => {
            acceptCreditNote(tableId, { code, available });
            return true;
          }}
          onClose={close}
        />
      )}
    </>
  );
}
