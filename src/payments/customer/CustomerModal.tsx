import { CustomerPicker } from "@/customers/picker/CustomerPicker";
import type { CustomerRef } from "@/customers/records";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { guardedNavigate } from "@/ui/unsaved";

export interface CustomerModalProps {
  customer: CustomerRef | null | undefined;
  /** Called with null when the customer is removed. The dialog then closes itself. */
  onChange: (customer: CustomerRef | null) => void;
  onClose: () => void;
}

/** Attaches a customer to the cart or the table. */
export function CustomerModal({ customer, onChange, onClose }: CustomerModalProps) {
  const change = (chosen: CustomerRef | null) => {
    onChange(chosen);
    onClose();
  };

  return (
    <DialogFrame
      label={tr("Rechercher ou créer un client")}
      // On a tablet such a tap is meant to hide the keyboard.
      onDismiss={() => guardedNavigate(onClose)}
      layerClassName="items-start! md:pt-[max(16px,8dvh)]"
    >
      <DialogHeader onClose={onClose}>
        {customer ? tr("Client attribué") : tr("Rechercher ou créer un client")}
      </DialogHeader>
      <DialogBody>
        {/* Its fields search while they are typed in: an editor of its own over them would hide what they find. */}
        <div data-no-popup-editor="true">
          <CustomerPicker customer={customer ?? null} onChange={change} autoOpen />
        </div>
      </DialogBody>
    </DialogFrame>
  );
}
