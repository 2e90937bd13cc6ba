import { useStore } from "zustand";
import { tr } from "@/i18n";
import { useCatalogRefresh } from "@/register/catalog/useCatalogRefresh";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { CART_DISPLAY_OPTIONS, type SettingOption, TILE_DISPLAY_OPTIONS } from "@/settings/device/preferenceOptions";
import type { DisplayOptions } from "@/settings/device/tillPreferences";
import { SegmentedChoiceRow, SettingsSection, SettingsToggleRow } from "@/ui/settings";
import { GridPreviewPanel } from "./GridPreviewPanel";
import { TillPreview } from "./TillPreview";

function DisplayOptionRows({ options }: { options: ReadonlyArray<SettingOption<keyof DisplayOptions>> }) {
  const { displayOptions, setDisplayOption } = useStore(deviceSettingsStore);

  return options.map(({ key, label, description }) => (
    <SettingsToggleRow
      key={key}
      label={label}
      description={description}
      checked={displayOptions[key]}
      onChange={(on) => setDisplayOption(key, on)}
    />
  ));
}

/** How this till shows the menu and the cart. */
export function CatalogDisplayGroups() {
  const {
    catalogLayout,
    setCatalogLayout,
    showProductImages,
    setShowProductImages,
    customerDisplayTip,
    setCustomerDisplayTip,
  } = useStore(deviceSettingsStore);

  // The previews go by the menu, and the register may not have been opened yet.
  useCatalogRefresh();

  return (
    <>
      <TillPreview />
      <GridPreviewPanel />
      <SettingsSection title={tr("Catalogue et écran client")}>
        <SegmentedChoiceRow
          label={tr("Disposition du catalogue")}
          description={tr("Position des categories sur les pages de commande (Commande manuelle, Tables).")}
          options={[
            { value: "horizontal", label: tr("Onglets en haut") },
            { value: "vertical", label: tr("Colonne a gauche") },
          ]}
          value={catalogLayout}
          onChange={setCatalogLayout}
        />
        <SegmentedChoiceRow
          label={tr("Photos des produits")}
          description={tr("Afficher ou non les photos des produits dans le catalogue.")}
          options={[
            { value: true, label: tr("Afficher les photos") },
            { value: false, label: tr("Masquer les photos") },
          ]}
          value={showProductImages}
          onChange={setShowProductImages}
        />
        <SettingsToggleRow
          label={tr("Pourboire sur l'écran client")}
          description={tr(
            "Propose un pourboire facultatif au client pendant l'encaissement. « Non merci » est le premier choix, la question disparaît seule après 15 s.",
          )}
          checked={customerDisplayTip}
          onChange={setCustomerDisplayTip}
        />
      </SettingsSection>
      <SettingsSection
        title={tr("Tuiles produits")}
        footer={tr("Réglage propre à cette caisse. L'aperçu ci-dessus montre le résultat tout de suite.")}
      >
        <DisplayOptionRows options={TILE_DISPLAY_OPTIONS} />
      </SettingsSection>
      <SettingsSection title={tr("Panier")}>
        <DisplayOptionRows options={CART_DISPLAY_OPTIONS} />
      </SettingsSection>
    </>
  );
}
