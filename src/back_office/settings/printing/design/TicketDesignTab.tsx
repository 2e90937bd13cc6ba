/*
 * Builds the form for the customer's ticket. Its switches, choices and texts show a field of
 * receipt and send a change back as a patch with that one field, so the draft stays with the
 * caller. The header, text and logo groups take the same two props as the tab and work the same
 * way. The printer is only shown here: its name is worked out from the printer in use and the list
 * of known printers, and a click leads to the tab where it is set.
 */
import { Lock } from "lucide-react";
import type { ReactNode } from "react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { printerNameForPath } from "@/settings/printers/printerRoles";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import {
  CollapsibleSettingsRow,
  SegmentedChoiceRow,
  SettingsRow,
  SettingsSection,
  SettingsToggleRow,
} from "@/ui/settings";
import { guardedNavigate } from "@/ui/unsaved";
import { useSectionLink } from "../../screen/offeredSections";
import { receiptDisplayOptions } from "../model/layoutOptions";
import { usePrinting } from "../printingContext";
import { usePrintersInUse } from "../usePrintersInUse";
import { EditableTextRow } from "./EditableTextRow";
import { ReceiptLogoGroup } from "./ReceiptLogoGroup";

/**
 * Shared by the tab and its groups, so that the tab can pass both props straight down.
 */
interface ReceiptTabProps {
  receipt: ReceiptCustomization;
  /**
   * The patch should hold only what was changed. In useTicketDraft it is laid over the earlier
   * edits, so sending a whole receipt would turn stored values into edits too.
   */
  onReceiptChange: (patch: Partial<ReceiptCustomization>) => void;
}

/**
 * A button and not an anchor, because the way out runs through a callback that may hold the user
 * back. The explicit type keeps it from submitting a form around it.
 */
export const TextLink = ({ onClick, children }: { onClick: () => void; children: ReactNode }) => (
  <button type="button" onClick={onClick} className="focus-halo rounded-sm font-semibold text-action-text underline">
    {children}
  </button>
);

/**
 * Only the logo switch, title and subtitle can be changed here. The legal details belong to the
 * establishment's own section, so the footer points there and their row has a lock and no handler.
 */
function HeaderGroup({ receipt, onReceiptChange }: ReceiptTabProps) {
  const navigate = useNavigate();
  // Undefined as long as no restaurant is known. The title row then gets no defaultValue at all,
  // and the same goes for an empty name, since the check is for truthiness.
  const restaurantName = useStore(authStore, (state) => state.restaurantInfo?.name);
  // The outer call takes the way to navigate, the inner one the section, and onClick can be
  // missing from the result. Navigation goes through guardedNavigate, so that leaving the page
  // does not pass by the question about unsaved edits; a plain navigate here would. The void drops
  // what navigate returns.
  const { onClick: openEstablishment } = useSectionLink((address) => guardedNavigate(() => void navigate(address)))(
    "etablissement",
  );

  // Without a way to open the section, its name stands as plain text and the sentence still reads
  // whole. The explicit {" "} is needed because JSX drops the white space at the end of a line.
  return (
    <SettingsSection
      title={tr("En-tête")}
      footer={
        <>
          {tr("Dénomination, adresse, téléphone, SIRET et n° de TVA viennent de la")}{" "}
          {openEstablishment ? (
            <TextLink onClick={openEstablishment}>{tr("fiche Établissement")}</TextLink>
          ) : (
            tr("fiche Établissement")
          )}
          {tr(". N° de ticket, date et détail de la TVA s’impriment automatiquement.")}
        </>
      }
    >
      <SettingsToggleRow
        label={tr("Afficher le logo")}
        checked={receipt.showLogo}
        onChange={(showLogo) => onReceiptChange({ showLogo })}
      />
      <EditableTextRow
        label={tr("Titre")}
        inputLabel={tr("Titre du ticket")}
        value={receipt.headerTitle}
        placeholder={tr("Nom du restaurant par defaut")}
        {...(restaurantName ? { defaultValue: restaurantName } : {})}
        onChange={(headerTitle) => onReceiptChange({ headerTitle })}
      />
      <EditableTextRow
        label={tr("Sous-titre")}
        value={receipt.headerSubtitle}
        placeholder={tr("Sur place · À emporter · Livraison")}
        onChange={(headerSubtitle) => onReceiptChange({ headerSubtitle })}
      />
      <SettingsRow label={tr("Mentions légales")}>
        <Lock aria-hidden size={16} />
        {tr("Toujours affiché")}
      </SettingsRow>
    </SettingsSection>
  );
}

/**
 * "auto" is sent on as a value like the others and is not resolved here. Language and characters
 * are separate fields, so French without accents is "fr" together with "ascii".
 */
function TextGroup({ receipt, onReceiptChange }: ReceiptTabProps) {
  // The value of an option is what goes into the receipt; the label is only its translated text.
  // Renaming a value would therefore leave receipts already stored with the old one without a
  // matching choice.
  return (
    <SettingsSection
      title={tr("Texte du ticket")}
      footer={tr(
        "Automatique : un restaurant en euros imprime en français avec accents, les autres en anglais sans accents (compatible avec toutes les imprimantes).",
      )}
    >
      <SegmentedChoiceRow
        label={tr("Taille du texte")}
        options={[
          { value: "small", label: tr("Petit") },
          { value: "normal", label: tr("Normal") },
          { value: "large", label: tr("Grand") },
        ]}
        value={receipt.textSize}
        onChange={(textSize) => onReceiptChange({ textSize })}
      />
      <SegmentedChoiceRow
        label={tr("Format de l'heure")}
        options={[
          { value: "24h", label: tr("24 h (13:49)") },
          { value: "12h", label: tr("12 h (1:49 PM)") },
        ]}
        value={receipt.timeFormat}
        onChange={(timeFormat) => onReceiptChange({ timeFormat })}
      />
      <SegmentedChoiceRow
        label={tr("Langue du ticket")}
        options={[
          { value: "auto", label: tr("Automatique") },
          { value: "fr", label: tr("Français") },
          { value: "en", label: tr("Anglais") },
        ]}
        value={receipt.language}
        onChange={(language) => onReceiptChange({ language })}
      />
      <SegmentedChoiceRow
        label={tr("Caractères")}
        options={[
          { value: "auto", label: tr("Automatique") },
          { value: "accents", label: tr("Avec accents") },
          { value: "ascii", label: tr("Sans accents") },
        ]}
        value={receipt.charset}
        onChange={(charset) => onReceiptChange({ charset })}
      />
    </SettingsSection>
  );
}

/** The customer's ticket, from top to bottom. */
export function TicketDesignTab({ receipt, onReceiptChange }: ReceiptTabProps) {
  const { openTab } = usePrinting();
  // This identifies the printer by its path, not by a name to show. When it is empty, the row says
  // that none is configured.
  const { printerCaisse } = usePrintersInUse();
  // The list is needed only to turn that path into a name. It is copied for the call, so the array
  // in the store is not the one handed over.
  const printers = useStore(knownPrintersStore, (state) => state.printers);

  // The display switches at the end are built from receiptDisplayOptions, in its order. They count
  // as on unless the field is exactly false, so a receipt that lacks the field shows the switch
  // on. The computed key sends just that field: turning off the covers gives { showCovers: false
  // }. A new switch needs only an entry in that list.
  return (
    <>
      <SettingsSection
        title={tr("Impression")}
        footer={tr(
          "Chaque appareil imprime le ticket de ses clients sur sa propre imprimante. Exemplaires, papier et marge se règlent sur chaque imprimante.",
        )}
      >
        <SettingsRow label={tr("Imprimantes")} onClick={() => openTab("printers")}>
          <span className="wrap-anywhere">
            {printerCaisse ? printerNameForPath([...printers], printerCaisse) : tr("Non configurée")}
          </span>
        </SettingsRow>
      </SettingsSection>
      <HeaderGroup receipt={receipt} onReceiptChange={onReceiptChange} />
      <SettingsSection title={tr("Pied de ticket")}>
        <EditableTextRow
          multiline
          label={tr("Message de fin")}
          value={receipt.footerMessage}
          placeholder={tr("Merci de votre visite !")}
          onChange={(footerMessage) => onReceiptChange({ footerMessage })}
        />
        <EditableTextRow
          multiline
          label={tr("Mention complémentaire")}
          value={receipt.legalNote}
          placeholder={tr("Prix TTC - TVA incluse")}
          onChange={(legalNote) => onReceiptChange({ legalNote })}
        />
        <SettingsToggleRow
          label={tr("Signature VARNO")}
          checked={receipt.showPoweredBy}
          onChange={(showPoweredBy) => onReceiptChange({ showPoweredBy })}
        />
      </SettingsSection>
      <SettingsSection
        title={tr("Table payée en plusieurs fois")}
        footer={tr(
          "Le ticket de caisse sort une seule fois, quand la table est réglée, avec le détail de chaque paiement.",
        )}
      >
        <SettingsToggleRow
          label={tr("Reçu à chaque paiement partiel")}
          description={tr(
            "Un petit reçu pour la personne qui paie sa part : montant payé et reste à payer (ce n'est pas un ticket de caisse).",
          )}
          checked={receipt.partialPaymentReceipt}
          onChange={(partialPaymentReceipt) => onReceiptChange({ partialPaymentReceipt })}
        />
      </SettingsSection>
      <TextGroup receipt={receipt} onReceiptChange={onReceiptChange} />
      <ReceiptLogoGroup receipt={receipt} onReceiptChange={onReceiptChange} />
      <SettingsSection footer={tr("Choisis ce qui s'imprime en plus du strict nécessaire.")}>
        <CollapsibleSettingsRow label={tr("Informations imprimées sur le ticket")}>
          <SettingsSection>
            {receiptDisplayOptions().map(({ field, label }) => (
              <SettingsToggleRow
                key={field}
                label={label}
                checked={receipt[field] !== false}
                onChange={(on) => onReceiptChange({ [field]: on })}
              />
            ))}
          </SettingsSection>
        </CollapsibleSettingsRow>
      </SettingsSection>
    </>
  );
}
