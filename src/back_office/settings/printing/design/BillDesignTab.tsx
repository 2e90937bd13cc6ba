import { tr } from "@/i18n";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import { SettingsRow, SettingsSection, SettingsToggleRow } from "@/ui/settings";
import { usePrinting } from "../printingContext";
import { EditableTextRow } from "./EditableTextRow";
import { TextLink } from "./TicketDesignTab";

interface BillDesignTabProps {
  receipt: ReceiptCustomization;
  onReceiptChange: (patch: Partial<ReceiptCustomization>) => void;
}

/** The bill that a table gets before it pays. */
export function BillDesignTab({ receipt, onReceiptChange }: BillDesignTabProps) {
  const { openTab } = usePrinting();

  return (
    <>
      <SettingsSection
        title={tr("En-tête")}
        footer={
          <>
            {tr("Logo, nom et adresse sont ceux du")}{" "}
            <TextLink onClick={() => openTab("ticket")}>{tr("ticket client")}</TextLink>.
          </>
        }
      >
        <SettingsToggleRow
          label={tr("Logo, nom et adresse du restaurant")}
          checked={receipt.billShowHeader}
          onChange={(billShowHeader) => onReceiptChange({ billShowHeader })}
        />
        <EditableTextRow
          label={tr("Titre")}
          value={receipt.billTitle}
          maxLength={40}
          placeholder={tr("ADDITION")}
          defaultValue={tr("ADDITION")}
          onChange={(billTitle) => onReceiptChange({ billTitle })}
        />
      </SettingsSection>
      <SettingsSection
        title={tr("Contenu")}
        footer={tr("Options, couverts et langue sont réglés en même temps que le ticket client.")}
      >
        <SettingsToggleRow
          label={tr("Détail de la TVA")}
          description={tr("Taux, montant HT et TVA, comme sur le ticket client.")}
          checked={receipt.billShowVat}
          onChange={(billShowVat) => onReceiptChange({ billShowVat })}
        />
        <SettingsToggleRow
          label={tr("Détail des options")}
          checked={receipt.showItemOptions}
          onChange={(showItemOptions) => onReceiptChange({ showItemOptions })}
        />
        <SettingsToggleRow
          label={tr("Notes des articles")}
          checked={receipt.showItemNotes}
          onChange={(showItemNotes) => onReceiptChange({ showItemNotes })}
        />
        <SettingsToggleRow
          label={tr("Nombre de couverts")}
          checked={receipt.showCovers}
          onChange={(showCovers) => onReceiptChange({ showCovers })}
        />
        <SettingsRow
          label={tr("Ce n’est pas un ticket de caisse")}
          description={tr("Le ticket de caisse sort à l’encaissement de la table.")}
        />
      </SettingsSection>
      <SettingsSection title={tr("Pied de l’addition")}>
        <EditableTextRow
          multiline
          label={tr("Message de fin")}
          value={receipt.billFooterMessage}
          maxLength={200}
          placeholder={tr("Merci !")}
          defaultValue={tr("Merci !")}
          onChange={(billFooterMessage) => onReceiptChange({ billFooterMessage })}
        />
      </SettingsSection>
    </>
  );
}
