import { tr } from "@/i18n";
import { getCreditNoteValidity, setCreditNoteValidity } from "@/payments/credits/creditNotes";
import { CREDIT_NOTE_VALIDITY_OPTIONS } from "@/settings/device/preferenceOptions";
import { refusal, SegmentedChoiceRow, SettingsLoader, SettingsSection, useSettingsDraft } from "@/ui/settings";

interface CreditNoteValidity {
  months: number;
}

/** How long a credit note can be spent. */
export function CreditNoteValidityGroup() {
  const draft = useSettingsDraft<CreditNoteValidity>("credit-note-validity", {
    load: async () => ({ months: await getCreditNoteValidity() }),
    save: async ({ months }) => ({ months: await setCreditNoteValidity(months) }),
    onRefused: refusal("SalesSettings:creditNotes", tr("Impossible d'enregistrer ce réglage")),
  });

  return (
    <SettingsLoader of={draft} title={tr("Avoirs")}>
      {({ months }) => (
        <SettingsSection
          title={tr("Avoirs")}
          footer={tr("S'applique aux avoirs émis ensuite : ceux déjà en circulation gardent leur échéance.")}
        >
          <SegmentedChoiceRow
            label={tr("Validité des avoirs")}
            description={tr("Au-delà de cette durée, un avoir n'est plus utilisable à l'encaissement.")}
            value={months}
            onChange={(value) => void draft.apply({ months: value })}
            options={CREDIT_NOTE_VALIDITY_OPTIONS().map((option) => ({ value: option.months, label: option.label }))}
          />
        </SettingsSection>
      )}
    </SettingsLoader>
  );
}
