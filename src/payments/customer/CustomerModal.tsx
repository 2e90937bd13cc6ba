import { X } from "lucide-react";
import { tr } from "@/i18n";
import type { CustomerRef } from "@/customers/records";
import { CustomerPicker } from "@/customers/picker/CustomerPicker";
import { DialogLayer, useFocusTrap } from "@/ui/dialogs";
import { cn, ds } from "@/ui/kit";

export interface CustomerModalProps {
  customer: CustomerRef | null | undefined;
  /** Called with null when the customer is removed. The dialog then closes itself. */
  onChange: (customer: CustomerRef | null) => void;
  onClose: () => void;
}

/** Attaches a customer to the cart or the table. */
export function CustomerModal({ customer, onChange, onClose }: CustomerModalProps) {
  const trap = useFocusTrap({ focus: "first" });
  const change = (chosen: CustomerRef | null) => {
    onChange(chosen);
    onClose();
  };
  return (
    <DialogLayer className={cn(ds.overlay, "items-start px-4 pt-[max(16px,8dvh)]")} onDismiss={onClose}>
      <div
        ref={trap}
        role="dialog"
        aria-modal="true"
        aria-label={tr("Rechercher ou créer un client")}
        // Its fields search while they are typed in: an editor of its own over them would hide what they find.
        data-no-popup-editor="true"
        className={cn(ds.modal, "flex max-h-[calc(100dvh-var(--covered-bottom)-32px)] w-full max-w-lg flex-col overflow-hidden")}
      >
        <header className="flex shrink-0 items-center justify-between gap-3 border-b border-border py-2 ps-5 pe-2">
          <h2 className={cn(ds.text.dialogTitle, "min-w-0")}>{customer ? tr("Client attribué") : tr("Rechercher ou créer un client")}</h2>
          <button type="button" onClick={onClose} aria-label={tr("Fermer")} title={tr("Fermer")} className={ds.iconButton}>
            <X aria-hidden size={20} />
          </button>
        </header>
        <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain p-5">
          <CustomerPicker customer={customer ?? null} onChange={change} autoOpen />
        </div>
      </div>
    </DialogLayer>
  );
}
