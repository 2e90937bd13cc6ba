import { useStore } from "zustand";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { resolveKitchenTextSize } from "@/settings/receipts/layouts";
import { RangeSettingRow, SettingsSection, SettingsToggleRow } from "@/ui/settings";
import { kitchenReceiptOptions, kitchenTextSizePatch } from "../model/layoutOptions";

/** How the kitchen ticket looks, in few switches. */
export function KitchenFormatGroup() {
  const layout = useStore(deviceSettingsStore, (state) => state.kitchenReceiptCustomization);
  const change = (patch: Partial<typeof layout>) =>
    deviceSettingsStore
      .getState()
      .setKitchenReceiptCustomization({ ...deviceSettingsStore.getState().kitchenReceiptCustomization, ...patch });
  const size = resolveKitchenTextSize(layout);

  return (
    <SettingsSection
      title={tr("Format bon cuisine")}
      footer={tr(
        "Reglages dedies a la preparation, separes du ticket client. Une valeur de 6 laisse assez de marge pour que le cuisinier puisse le manipuler facilement.",
      )}
    >
      <SettingsToggleRow
        label={tr("Texte large")}
        checked={size === "large" || size === "xlarge"}
        onChange={(on) => change(kitchenTextSizePatch(on ? "large" : "normal"))}
      />
      {kitchenReceiptOptions()
        .filter(({ field }) => field !== "showCovers")
        .map(({ field, label }) => (
          <SettingsToggleRow
            key={field}
            label={label}
            checked={layout[field] !== false}
            onChange={(on) => change({ [field]: on })}
          />
        ))}
      <RangeSettingRow
        label={tr("Espace blanc avant de couper le bon")}
        value={layout.cutFeedLines}
        min={0}
        max={12}
        onChange={(cutFeedLines) => change({ cutFeedLines })}
      />
    </SettingsSection>
  );
}
