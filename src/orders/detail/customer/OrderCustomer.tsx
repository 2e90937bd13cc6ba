/*
 * Shows the customer linked to an order, lets staff pick another, and offers a button that opens
 * the customer's past orders. A pick is sent to the order service first and, once that succeeds,
 * held locally so the new name appears before the order prop catches up. When the order's customer
 * id changes, the local choice gives way to the order's own data.
 */
import { History, UserPlus, UserRound } from "lucide-react";
import { useState } from "react";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { setOrderCustomer } from "@/core/orders/service/orderService";
import { trainingGuard } from "@/core/training/trainingMode";
import { CustomerPicker } from "@/customers/picker/CustomerPicker";
import type { CustomerRef } from "@/customers/records";
import { tr } from "@/i18n";
import { cn, POSButton } from "@/ui/kit";
import { CustomerOrdersDialog } from "./CustomerOrdersDialog";

type ShownCustomer = Pick<CustomerRef, "name"> & { phone?: string | null | undefined };

/**
 * Without a customer id, a name or phone on the order does not count as a linked customer. A
 * missing name becomes empty, so the display falls back to the phone, then to a generic label.
 */
const customerOf = ({ customerId, customerName, customerPhone }: Order): ShownCustomer | undefined =>
  customerId ? { name: customerName ?? "", phone: customerPhone } : undefined;

/** Who an order belongs to, so that it counts for their loyalty and is found again. */
export function OrderCustomer({ order }: { order: Order }) {
  // The choice made here stands until the order names somebody else.
  const [assigned, setAssigned] = useState<{ customer: ShownCustomer; over: Order["customerId"] }>();
  // Setting state during render makes React discard this pass and render again at once, and the
  // cleared choice stops it from looping. A choice made over id "a" is kept while the order says
  // "a" and dropped when it says "b".
  if (assigned && assigned.over !== order.customerId) setAssigned(undefined);
  const customer = assigned?.customer ?? customerOf(order);
  const [isPicking, setPicking] = useState(false);
  const [isAssigning, setAssigning] = useState(false);

  const assign = async (chosen: CustomerRef | null) => {
    // A cleared pick, a second pick during a running request and a training guard that returns
    // true all stop here, before anything is sent.
    if (!chosen?.id || isAssigning || trainingGuard()) return;
    setAssigning(true);

    try {
      await setOrderCustomer(order.id, chosen.id);
      // This is the id from when the pick was made. If the order changed during the request, the
      // ids differ and the order's data wins.
      setAssigned({ customer: chosen, over: order.customerId });
      setPicking(false);
      toast(tr("Client {{p0}} attribue a la commande", { p0: chosen.name }), "success");
    } catch {
      // The picker is still open here, since closing it comes after the awaited call, so another
      // try needs no extra step.
      toast(tr("Erreur lors de l'attribution du client"), "error");
    } finally {
      setAssigning(false);
    }
  };

  return (
    <section aria-label={tr("Client")} className="rounded-md border border-border p-3 text-sm">
      {isPicking ? (
        // Its fields search while they are typed in: an editor of its own over them would hide what they find.
        <div data-no-popup-editor="true">
          <CustomerPicker customer={null} onChange={(chosen) => void assign(chosen)} size="compact" autoOpen />
        </div>
      ) : (
        <div className="flex items-center gap-3">
          <UserRound aria-hidden size={18} className="shrink-0 text-muted" />
          <p className="min-w-0 flex-1">
            <span className={cn("block truncate", customer ? "font-semibold" : "text-muted")}>
              {customer ? customer.name || customer.phone || tr("Client associé") : tr("Aucun client associé")}
            </span>
            {customer?.name && customer.phone && (
              <span className="block text-muted tabular-nums">{customer.phone}</span>
            )}
          </p>
          <POSButton variant="secondary" size="sm" onClick={() => setPicking(true)} className="shrink-0">
            {!customer && <UserPlus aria-hidden size={16} />}
            {customer ? tr("Changer") : tr("Attribuer un client")}
          </POSButton>
        </div>
      )}
      {isAssigning && <p className="mt-2 text-muted">{tr("Attribution...")}</p>}
    </section>
  );
}

/** What else this customer has ordered. */
export function CustomerHistoryButton({ order: { customerName, customerPhone, customerEmail } }: { order: Order }) {
  // The dialog is mounted while open, so each opening starts with a fresh search, by phone if
  // there is one, else by name.
  const [isOpen, setOpen] = useState(false);
  if (!customerName && !customerPhone && !customerEmail) return null;

  return (
    <>
      <POSButton variant="secondary" onClick={() => setOpen(true)} className="shrink-0">
        <History aria-hidden size={18} />
        <span className="truncate">
          {customerName ? `${tr("Historique client")} (${customerName})` : tr("Historique client")}
        </span>
      </POSButton>
      {isOpen && (
        <CustomerOrdersDialog initialSearch={customerPhone || customerName || ""} onClose={() => setOpen(false)} />
      )}
    </>
  );
}
