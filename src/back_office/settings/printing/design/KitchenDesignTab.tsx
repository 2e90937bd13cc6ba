import { useStore } from "zustand";
import { withoutLabelMark } from "@/core/platform/printerAddress";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { printerNameForPath } from "@/settings/printers/printerRoles";
import { type KitchenReceiptCustomization, resolveKitchenTextSize } from "@/settings/receipts/layouts";
import {
  CollapsibleSettingsRow,
  SegmentedChoiceRow,
  SettingsRow,
  SettingsSection,
  SettingsToggleRow,
  StepperSettingRow,
} from "@/ui/settings";
import { kitchenReceiptOptions, kitchenTextSizePatch } from "../model/layoutOptions";
import { pluralCount } from "../model/zoneEntries";
import { usePrinting } from "../printingContext";
import { usePrintersInUse } from "../usePrintersInUse";

const change = (patch: Partial<KitchenReceiptCustomization>) => {
  const { kitchenReceiptCustomization, setKitchenReceiptCustomization } = deviceSettingsStore.getState();
  setKitchenReceiptCustomization({ ...kitchenReceiptCustomization, ...patch });
};

function ZonePrinters() {
  const { mode, openZone } = usePrinting();
  const zones = useStore(deviceSettingsStore, (state) => state.kitchenPrinterRoutes);
  const { printerKitchen } = usePrintersInUse();
  const printers = [...useStore(knownPrintersStore, (state) => state.printers)];
  const nameOf = (path: string | null) => (
    <span className="wrap-anywhere">{printerNameForPath(printers, path && withoutLabelMark(path))}</span>
  );
  const isSplit = mode === "advanced";

  return (
    <SettingsSection
      title={tr("Imprimante par zone")}
      footer={tr(
        "Les bons sortent toujours sur ces imprimantes, que la commande vienne de la caisse, d’une borne ou d’une plateforme. L’imprimante de chaque zone se choisit dans sa carte.",
      )}
    >
      {isSplit &&
        zones.map(({ id, name, enabled, printerPath }) => (
          <SettingsRow key={id} label={tr("Zone {{p0}}", { p0: name || tr("sans nom") })} onClick={() => openZone(id)}>
            {enabled ? nameOf(printerPath) : tr("Désactivée")}
          </SettingsRow>
        ))}
      {isSplit && zones.length === 0 && (
        <SettingsRow label={tr("Aucune zone configurée")} onClick={() => openZone(null)}>
          {tr("Ajouter")}
        </SettingsRow>
      )}
      {!isSplit && (
        <SettingsRow label={tr("Imprimante cuisine")} onClick={() => openZone(null)}>
          {nameOf(printerKitchen)}
        </SettingsRow>
      )}
      <SettingsRow label={tr("Organisation de la cuisine")} onClick={() => openZone(null)}>
        {isSplit ? pluralCount(zones.length, tr("poste"), tr("postes")) : tr("Une imprimante")}
      </SettingsRow>
    </SettingsSection>
  );
}

/** The kitchen's ticket. Every change is stored at once. */
export function KitchenDesignTab() {
  const { autoPrintKitchen, setAutoPrintKitchen, kitchenReceiptCustomization: layout } = useStore(deviceSettingsStore);

  return (
    <>
      <ZonePrinters />
      <SettingsSection
        title={tr("Impression")}
        footer={tr("La marge ajoute un espace blanc avant la coupe du papier.")}
      >
        <SettingsToggleRow
          label={tr("Impression automatique")}
          checked={autoPrintKitchen}
          onChange={setAutoPrintKitchen}
        />
        <StepperSettingRow
          label={tr("Marge avant la coupe")}
          value={layout.cutFeedLines}
          min={0}
          max={12}
          unitOne={tr("ligne")}
          unitMany={tr("lignes")}
          onChange={(cutFeedLines) => change({ cutFeedLines })}
        />
      </SettingsSection>
      <SettingsSection title={tr("Contenu")} footer={tr("Choisis ce qui apparaît sur le bon de préparation.")}>
        <SegmentedChoiceRow
          label={tr("Taille du texte")}
          options={[
            { value: "small", label: tr("Petit") },
            { value: "normal", label: tr("Normal") },
            { value: "large", label: tr("Grand") },
            { value: "xlarge", label: tr("Très grand") },
          ]}
          value={resolveKitchenTextSize(layout)}
          onChange={(size) => change(kitchenTextSizePatch(size))}
        />
        <CollapsibleSettingsRow label={tr("Autres éléments du bon")}>
          <SettingsSection>
            {kitchenReceiptOptions().map(({ field, label }) => (
              <SettingsToggleRow
                key={field}
                label={label}
                checked={layout[field] !== false}
                onChange={(on) => change({ [field]: on })}
              />
            ))}
          </SettingsSection>
        </CollapsibleSettingsRow>
      </SettingsSection>
    </>
  );
}
