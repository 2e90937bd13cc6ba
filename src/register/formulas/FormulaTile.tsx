import { memo } from "react";
import { useStore } from "zustand";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { hapticLight } from "@/core/platform/haptics";
import { formatMoney, tr, trPlural } from "@/i18n";
import type { Formula } from "@/pricing/formulaEngine";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { DealTile } from "../catalog/panel/DealTile";

export interface FormulaTileProps {
  formula: Formula;
  /** Its articles are on offer now: nobody gets its price. */
  isKeptOut: boolean;
  onSelect: (formula: Formula) => void;
}

export const FormulaTile = memo(function FormulaTile({ formula, isKeptOut, onSelect }: FormulaTileProps) {
  const showImage = useStore(deviceSettingsStore, (state) => state.showProductImages);

  return (
    <DealTile
      label={tr("Formule {{p0}}", { p0: formula.name })}
      name={formula.name}
      image={resolveApiImageUrl(formula.image)}
      showImage={showImage}
      price={isKeptOut ? tr("Indisponible") : formatMoney(formula.price ?? 0)}
      details={
        isKeptOut
          ? tr("En promotion : hors formule")
          : trPlural(formula.groups.filter((group) => !group.optional).length, "{{n}} étape", "{{n}} étapes")
      }
      onSelect={() => {
        void hapticLight();
        onSelect(formula);
      }}
    />
  );
});
