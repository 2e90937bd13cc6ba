import { useId, useState } from "react";
import { useStore } from "zustand";
import { notifStore } from "@/core/notify/notifStore";
import { customerApiAdapter } from "@/customers/client/customerApiAdapter";
import type { AddressSuggestion } from "@/customers/client/customerApiClient";
import { updateCustomer } from "@/customers/customerService";
import { fetchAddressSuggestions } from "@/customers/picker/addressLookup";
import { CustomerPicker } from "@/customers/picker/CustomerPicker";
import { useAddressSuggestions } from "@/customers/picker/useAddressSuggestions";
import type { CustomerRef } from "@/customers/records";
import { tr } from "@/i18n";
import { deliveryDraftStore } from "@/register/delivery/deliveryDraftStore";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { useIsShown } from "@/ui/page/useIsShown";
import { guardedNavigate } from "@/ui/unsaved";
import { CartStore } from "../cart/CartStore";
import { servedCustomer, servingStore } from "../cart/serving";
import { chosen, isOfSale } from "../cart/soldCart";
import { AddressField } from "./AddressField";
import { type DeliveryDraft, deliveryDraftError, shouldOfferAddressSave } from "./deliveryDraft";
import { DeliveryZoneLine } from "./DeliveryZoneLine";

export interface DeliveryAddressDialogProps {
  onConfirm: () => void;
  onCancel: () => void;
}

type TextField = "address" | "addressComplement" | "postalCode" | "city";

/**
 * Another street or customer than that of the delivery that is being paid is the next one's, who has another floor too.
 */
function leaveDeliveryBeingPaid() {
  const { beingPaid } = servingStore.getState();
  if (beingPaid && isOfSale("delivery", CartStore.getState(), beingPaid.sale)) deliveryDraftStore.getState().reset();
}

function editByHand(field: TextField, value: string) {
  const { markManuallyEdited, setField } = deliveryDraftStore.getState();
  if (field === "address") leaveDeliveryBeingPaid();
  markManuallyEdited();
  setField(field, value);
}

function changeCustomer(customer: CustomerRef | null) {
  leaveDeliveryBeingPaid();
  CartStore.getState().setCustomer(chosen(customer));
  deliveryDraftStore.getState().prefillFromCustomer(customer);
}

async function saveOnRecord(customerId: string, { address, addressComplement, postalCode, city }: DeliveryDraft) {
  const { addNotif } = notifStore.getState();

  try {
    await updateCustomer(customerApiAdapter, customerId, {
      addressLine1: address.trim(),
      addressLine2: addressComplement.trim() || null,
      postalCode: postalCode.trim() || null,
      city: city.trim() || null,
    });
    addNotif(tr("Adresse enregistree sur la fiche client"), "success");
  } catch {
    addNotif(tr("Impossible d'enregistrer l'adresse sur la fiche client"), "error");
  }
}

interface DraftFieldProps {
  label: string;
  placeholder?: string;
  value: string;
  onChange: (value: string) => void;
  className?: string;
}

function DraftField({ label, placeholder, value, onChange, className }: DraftFieldProps) {
  const id = useId();

  return (
    <div className={className}>
      <label htmlFor={id} className={cn(ds.form.label, "mb-1.5 block")}>
        {label}
      </label>
      <input
        id={id}
        type="text"
        autoComplete="off"
        placeholder={placeholder}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        className={ds.form.input}
      />
    </div>
  );
}

/** Where the order goes. What is typed is in the draft at once, and the fee in the amount due. */
export function DeliveryAddressDialog({ onConfirm, onCancel }: DeliveryAddressDialogProps) {
  const draft = useStore(deliveryDraftStore, (state) => state.draft);
  const customer = useStore(CartStore, servedCustomer);
  const isEditing = useStore(editingOrderStore, ({ editingOrder }) => editingOrder !== null);
  const [isListOpen, setListOpen] = useState(false);
  const [hasTried, setTried] = useState(false);
  const [savesAddress, setSavesAddress] = useState(false);
  const [isSaving, setSaving] = useState(false);
  const { suggestions } = useAddressSuggestions(draft.address, fetchAddressSuggestions);
  const isShown = useIsShown();

  const error = hasTried ? deliveryDraftError(draft) : null;
  const offersSave = shouldOfferAddressSave(draft, customer);
  // Without a suggestion there is nothing to choose, and the other fields must stay within reach.
  const isChoosing = isListOpen && suggestions.length > 0;

  const pick = ({ label, street, postalCode, city }: AddressSuggestion) => {
    editByHand("address", street || label);
    if (postalCode) editByHand("postalCode", postalCode);
    if (city) editByHand("city", city);
    setListOpen(false);
  };

  const confirm = async () => {
    // A customer who was created a moment ago has brought their address.
    const { draft: now } = deliveryDraftStore.getState();

    if (deliveryDraftError(now)) {
      setTried(true);
      return;
    }

    if (savesAddress && offersSave && customer?.id) {
      setSaving(true);
      await saveOnRecord(customer.id, now);
      // Closed meanwhile, the dialog has no say any more in what the register does next.
      if (!isShown.current) return;
      setSaving(false);
    }

    onConfirm();
  };

  return (
    <ModalShell
      title={tr("Livraison")}
      onClose={onCancel}
      onEscape={() => guardedNavigate(onCancel)}
      maxWidth="max-w-xl"
      footer={
        <div className="flex justify-end gap-2">
          <POSButton variant="secondary" onClick={onCancel}>
            {tr("Annuler")}
          </POSButton>
          <POSButton
            variant="action"
            disabled={isSaving}
            onClick={() => guardedNavigate(() => void confirm())}
            className="min-w-40"
          >
            {isSaving ? tr("Enregistrement…") : tr("Valider")}
          </POSButton>
        </div>
      }
    >
      {/* As tall with its suggestions as without: the field must not move under the finger that types in it. */}
      <div data-no-popup-editor="true" className="flex min-h-[26.5rem] flex-col gap-4">
        {/* An order keeps its customer, whatever becomes of its lines and its address. */}
        {!isEditing && (
          <div>
            <p className={cn(ds.form.label, "mb-1.5")}>{tr("Client (optionnel)")}</p>
            <CustomerPicker customer={customer} onChange={changeCustomer} size="compact" />
          </div>
        )}
        {/* A suggestion leads to the next field, which comes where it was. */}
        <div data-taps="choose" className="contents">
          <AddressField
            address={draft.address}
            onType={(address) => editByHand("address", address)}
            suggestions={suggestions}
            isListOpen={isListOpen}
            setListOpen={setListOpen}
            onPick={pick}
            isInvalid={error !== null}
          />
          {!isChoosing && (
            <>
              <div aria-live="polite" className="-mt-2 flex min-h-6 flex-col gap-1 text-sm">
                {customer?.addressLine1 && !draft.isManuallyEdited && (
                  <p className="text-muted">{tr("Adresse du client — modifiable pour cette commande")}</p>
                )}
                <DeliveryZoneLine />
                {error && <p className="font-semibold text-error">{error}</p>}
              </div>
              <DraftField
                label={tr("Complément (optionnel)")}
                placeholder={tr("Étage, digicode…")}
                value={draft.addressComplement}
                onChange={(value) => editByHand("addressComplement", value)}
              />
              <div className="flex gap-3">
                <DraftField
                  label={tr("Code postal")}
                  value={draft.postalCode}
                  onChange={(value) => editByHand("postalCode", value)}
                  className="w-32 shrink-0"
                />
                <DraftField
                  label={tr("Ville")}
                  value={draft.city}
                  onChange={(value) => editByHand("city", value)}
                  className="flex-1"
                />
              </div>
              <DraftField
                label={tr("Instructions (optionnel)")}
                placeholder={tr("Ex : sonner à l'interphone")}
                value={draft.instructions}
                onChange={(value) => deliveryDraftStore.getState().setField("instructions", value)}
              />
              {offersSave && (
                <label className="flex min-h-11 cursor-pointer items-center gap-3">
                  <input
                    type="checkbox"
                    checked={savesAddress}
                    onChange={(event) => setSavesAddress(event.target.checked)}
                    className="size-6 shrink-0"
                  />
                  <span>{`${tr("Enregistrer cette adresse sur la fiche de")} ${customer?.name} ${tr("pour la prochaine commande")}`}</span>
                </label>
              )}
            </>
          )}
        </div>
      </div>
    </ModalShell>
  );
}
