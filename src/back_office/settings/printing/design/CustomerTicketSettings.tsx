import { useStore } from "zustand";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import { SegmentedChoiceRow, SettingsSection, StepperSettingRow } from "@/ui/settings";
import { receiptModes } from "../model/layoutOptions";

interface CustomerTicketSettingsProps {
  receipt: ReceiptCustomization;
  onReceiptChange: (patch: Partial<ReceiptCustomization>) => void;
}

/** Which ticket comes out after a payment, and on what paper. */
export function CustomerTicketSettings({ receipt, onReceiptChange }: CustomerTicketSettingsProps) {
  const autoPrintMode = useStore(deviceSettingsStore, (state) => state.autoPrintMode);

  return (
    <SettingsSection
      title={tr("Ticket client")}
      footer={tr(
        "Ticket détaillé : pour le client. Ticket résumé : total et paiement, plus court. La marge ajoute un espace blanc avant la coupe.",
      )}
    >
      <SegmentedChoiceRow
        label={tr("Après chaque encaissement")}
        description={tr("Ce qui sort tout seul sur l’imprimante des tickets.")}
        options={receiptModes()}
        value={autoPrintMode}
        onChange={deviceSettingsStore.getState().setAutoPrintMode}
      />
      <SegmentedChoiceRow
        label={tr("Largeur du papier")}
        options={[
          { value: "80", label: "80 mm" },
          { value: "58", label: "58 mm" },
        ]}
        value={receipt.paperWidth}
        onChange={(paperWidth) => onReceiptChange({ paperWidth })}
      />
      <StepperSettingRow
        label={tr("Marge avant la coupe")}
        value={receipt.cutFeedLines}
        min={0}
        max={8}
        unitOne={tr("ligne")}
        unitMany={tr("lignes")}
        onChange={(cutFeedLines) => onReceiptChange({ cutFeedLines })}
      />
    </SettingsSection>
  );
}
