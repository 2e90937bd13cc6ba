import { UserRound } from "lucide-react";
import { useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { notifStore } from "@/core/notify/notifStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import type { CustomerRef } from "@/customers/records";
import { tr } from "@/i18n";
import { CustomerModal } from "@/payments/customer/CustomerModal";
import { QuickAction } from "@/register/cart/panel/QuickAction";
import { loyaltyPhoneWarning, normalizeSessionCustomer } from "@/tables/rules/customer";
import { unpaidOrderIds } from "@/tables/rules/money";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { attachCustomerToOrders } from "./attachCustomer";

async function attach(session: TableSession, customerId: string | undefined) {
  try {
    const missed = await attachCustomerToOrders(unpaidOrderIds(session), customerId);
    if (missed === 0) return;
    notifStore
      .getState()
      .addNotif(
        tr(
          "Client non rattache a {{p0}} commande(s) deja envoyee(s) : ses points ne seront pas credites pour celle(s)-ci.",
          { p0: missed },
        ),
        "error",
      );
  } catch (error) {
    reportError("TableCustomerButton:attach", error);
  }
}

/** Who the table is, for loyalty and for the orders. */
export function TableCustomerButton({ tableId, session }: { tableId: string; session: TableSession }) {
  const [isOpen, setOpen] = useState(false);
  const { customer } = session;
  const { can } = usePermissions();
  // Who may not see customers is not given their number: the points come all the same.
  const warning = can("view_customers") || !customer?.id ? loyaltyPhoneWarning(customer) : null;
  const title =
    warning ?? (customer ? tr("Client : {{p0}}", { p0: customer.name }) : tr("Identifier le client (fidelite)"));

  const change = (chosen: CustomerRef | null) => {
    const next = normalizeSessionCustomer(chosen);
    tableStore.getState().setSessionCustomer(tableId, next);
    void attach(session, next?.id);
  };

  return (
    <>
      <QuickAction
        title={title}
        isOn={Boolean(customer)}
        onClick={() => setOpen(true)}
        icon={UserRound}
        label={
          <>
            {customer ? customer.name.trim().split(/\s+/)[0] : tr("Client")}
            {warning && <span className="font-bold text-warning"> !</span>}
          </>
        }
      />
      {isOpen && (
        <CustomerModal
          customer={customer ? { ...customer, id: customer.id ?? "" } : null}
          onChange={change}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}
