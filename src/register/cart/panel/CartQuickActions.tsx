import { Percent, TicketPercent, User, Users } from "lucide-react";
import { useStore } from "zustand";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatMoney, tr } from "@/i18n";
import { useLineDiscountRights } from "@/payments/discounts/useLineDiscountRights";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { CartStore } from "../CartStore";
import { servedCart } from "../serving";
import { QuickAction } from "./QuickAction";

export interface CartQuickActionsProps {
  onDiscount: () => void;
  onCreditNote: () => void;
  /** Missing when the order's customer cannot be changed. */
  onCustomer: (() => void) | undefined;
  /** Missing when there is no group to choose. */
  onGroup?: (() => void) | undefined;
}

/** What concerns the whole order rather than one line. */
export function CartQuickActions({ onDiscount, onCreditNote, onCustomer, onGroup }: CartQuickActionsProps) {
  const { can } = usePermissions();
  const { anyLine } = useLineDiscountRights();
  const takesCreditNotes = useStore(deviceSettingsStore, (state) => state.paymentMethods.creditNote);
  const mayUseCreditNotes = can("process_payment") || can("issue_credit_note");
  const hasLines = useStore(CartStore, (cart) => servedCart(cart).items.length > 0);
  const discount = useStore(CartStore, (cart) => servedCart(cart).discount);
  const customerName = useStore(CartStore, (cart) => servedCart(cart).customer?.name);
  const isCustomerSet = useStore(CartStore, (cart) => servedCart(cart).customer !== null);
  const groupName = useStore(CartStore, (cart) => servedCart(cart).customerGroup?.name);

  const discountLabel =
    discount && (discount.type === "percent" ? `${discount.value}%` : formatMoney(discount.value, { compact: true }));

  return (
    <>
      {/* Whoever may give none any more can take it off, or the order could not be paid. */}
      {(anyLine || discount) && (
        <QuickAction
          title={tr("Remise")}
          icon={Percent}
          isOn={discount !== null}
          label={discountLabel ?? tr("Remise")}
          disabled={!hasLines}
          onClick={onDiscount}
        />
      )}
      {takesCreditNotes && mayUseCreditNotes && (
        <QuickAction
          title={tr("Utiliser ou creer un avoir")}
          icon={TicketPercent}
          label={tr("Avoir")}
          disabled={!hasLines}
          onClick={onCreditNote}
        />
      )}
      <QuickAction
        title={tr("Client")}
        icon={User}
        isOn={isCustomerSet}
        label={customerName?.trim().split(/\s+/)[0] || tr("Client")}
        disabled={!onCustomer}
        onClick={onCustomer}
      />
      {onGroup && (
        <QuickAction
          title={tr("Groupe client (Police, VTC...)")}
          icon={Users}
          isOn={groupName !== undefined}
          label={groupName ?? tr("Groupe")}
          onClick={onGroup}
        />
      )}
    </>
  );
}
