/*
 * Keeps the unsaved edits to the receipt and the order numbers, and gives the page the values to
 * show together with the ways to change, save or drop them. Edits are held apart from the stored
 * settings and merged on each render; saving writes the merged result to the store and then
 * empties the edits.
 */
import { useState } from "react";
import { useStore } from "zustand";
import { notifStore } from "@/core/notify/notifStore";
import { mergeOrderNumberSettings, type OrderNumberSettings } from "@/core/orders/orderNumbers";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import { changedFields } from "@/ui/settings";
import { useUnsavedGuard } from "@/ui/unsaved";

export interface TicketDraft {
  receipt: ReceiptCustomization;
  orderNumbers: OrderNumberSettings;
  isDirty: boolean;
  editReceipt: (patch: Partial<ReceiptCustomization>) => void;
  editOrderNumbers: (patch: Partial<OrderNumberSettings>) => void;
  save: () => void;
  discard: () => void;
}

/**
 * The customer's ticket and the order numbers as they are being edited. The edits lie over what is stored, so that a
 * change which arrives meanwhile neither drops them nor is undone by them.
 */
export function useTicketDraft(): TicketDraft {
  const storedReceipt = useStore(deviceSettingsStore, (state) => state.receiptCustomization);
  const storedNumbers = useStore(deviceSettingsStore, (state) => state.orderNumberSettings);
  const [receiptEdits, setReceiptEdits] = useState<Partial<ReceiptCustomization>>({});
  const [numberEdits, setNumberEdits] = useState<Partial<OrderNumberSettings>>({});
  const receiptChanges = changedFields(storedReceipt, receiptEdits);
  const numberChanges = changedFields(storedNumbers, numberEdits);
  // The edits come last and win. If the stored footer changes from "A" to "B" while showLogo is
  // edited to false, the result has "B" and false.
  const receipt = { ...storedReceipt, ...receiptChanges };
  const orderNumbers = { ...storedNumbers, ...numberChanges };
  const isDirty = Object.keys(receiptChanges).length + Object.keys(numberChanges).length > 0;

  const clear = () => {
    setReceiptEdits({});
    setNumberEdits({});
  };

  const save = () => {
    const { setReceiptCustomization, setOrderNumberSettings } = deviceSettingsStore.getState();
    // Each setter gets the full merged settings, but only if its own part has changes, so editing
    // the receipt does not write the order numbers.
    if (Object.keys(receiptChanges).length > 0) setReceiptCustomization(receipt);
    if (Object.keys(numberChanges).length > 0) setOrderNumberSettings(orderNumbers);
    clear();
    notifStore.getState().addNotif(tr("Reglages ticket enregistres."), "success");
  };

  // Leaving with unsaved edits can end in the same save or clear as the bar's buttons.
  useUnsavedGuard(
    isDirty,
    async () => save(),
    clear,
    tr("La personnalisation du ticket contient des modifications non enregistrees. Que veux-tu faire ?"),
  );

  return {
    receipt,
    orderNumbers,
    isDirty,
    editReceipt: (patch) => setReceiptEdits((edits) => ({ ...edits, ...patch })),
    // The patch is merged with the stored numbers plus the earlier edits, so it is judged against
    // what the panel shows. The result may carry more fields than the patch. The updater form lets
    // quick edits build on one another.
    editOrderNumbers: (patch) =>
      setNumberEdits((edits) => ({ ...edits, ...mergeOrderNumberSettings({ ...storedNumbers, ...edits }, patch) })),
    save,
    discard: clear,
  };
}
