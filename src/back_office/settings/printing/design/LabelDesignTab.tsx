import { useStore } from "zustand";
import { withoutLabelMark } from "@/core/platform/printerAddress";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { withPatchedRoute } from "@/settings/printers/kitchenZones";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { isLabelPrinterPath } from "@/settings/printers/printerPaths";
import { printerNameForPath } from "@/settings/printers/printerRoles";
import { SettingsRow, SettingsSection, SettingsToggleRow } from "@/ui/settings";
import { changeZones } from "../model/printerChanges";
import { usePrinting } from "../printingContext";

/** The zones that stick a label on each product in place of a kitchen ticket. */
export function LabelDesignTab() {
  const { openZone } = usePrinting();
  const zones = useStore(deviceSettingsStore, (state) => state.kitchenPrinterRoutes).filter(({ printerPath }) =>
    isLabelPrinterPath(printerPath),
  );
  const printers = [...useStore(knownPrintersStore, (state) => state.printers)];

  return (
    <>
      <SettingsSection
        title={tr("Imprimante")}
        footer={tr("Les étiquettes sortent toujours sur cette imprimante, quelle que soit l’origine de la commande.")}
      >
        {zones.length === 0 && (
          <SettingsRow
            label={tr("Aucune imprimante étiquette")}
            description={tr("Dans une zone de préparation, active « Imprimante etiquette » pour une imprimante TSC.")}
            onClick={() => openZone(null)}
          />
        )}
        {zones.map(({ id, name, enabled, printerPath }) => (
          <SettingsRow key={id} label={name || tr("Étiquettes")} onClick={() => openZone(id)}>
            {enabled ? printerNameForPath(printers, withoutLabelMark(printerPath)) : tr("Désactivée")}
          </SettingsRow>
        ))}
      </SettingsSection>
      {zones.length > 0 && (
        <SettingsSection
          title={tr("Impression")}
          footer={tr(
            "Une étiquette par article, collée sur le produit : nom, personnalisations, prénom ou n° de commande, date et heure.",
          )}
        >
          {zones.map(({ id, name, labelPerItem = false }) => (
            <SettingsToggleRow
              key={id}
              label={tr("Une étiquette par article · {{p0}}", { p0: name || tr("Étiquettes") })}
              description={tr("Sinon, une seule étiquette pour toute la commande.")}
              checked={labelPerItem}
              onChange={(on) => changeZones((current) => withPatchedRoute(current, id, { labelPerItem: on }))}
            />
          ))}
        </SettingsSection>
      )}
    </>
  );
}
