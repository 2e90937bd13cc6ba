/*
 * Shows a combo in the catalog as a deal tile with its base price, its number of steps and a short
 * list of what they offer. The step lines appear only where the tile's container is at least 210px
 * high.
 */
import { CirclePlus } from "lucide-react";
import { memo } from "react";
import type { Combo } from "@/core/menu/menu";
import { formatMoney, trPlural } from "@/i18n";
import { DealTile } from "../catalog/panel/DealTile";
import { comboStepSummaries } from "./comboSteps";

export interface ComboTileProps {
  combo: Combo;
  onSelect: (combo: Combo) => void;
}

/**
 * Applied after comboStepSummaries has dropped the steps without product names, so those use up no
 * line, though the step count above still includes them.
 */
const SHOWN_STEPS = 3;

/**
 * The memo spares a render only while the caller passes the same combo and the same onSelect
 * function.
 */
export const ComboTile = memo(function ComboTile({ combo, onSelect }: ComboTileProps) {
  return (
    <DealTile
      name={combo.name}
      image={combo.image}
      price={formatMoney(combo.price, { compact: true })}
      mark={<CirclePlus aria-hidden className="size-[1.2em] shrink-0 text-action-text" />}
      onSelect={() => onSelect(combo)}
      details={
        <>
          {combo.description && <span className="truncate">{combo.description}</span>}
          <span>{trPlural(combo.steps.length, "{{n}} etape", "{{n}} etapes")}</span>
          {comboStepSummaries(combo)
            .slice(0, SHOWN_STEPS)
            .map(({ id, name, visible, more }) => (
              <span
                key={id}
                className="hidden truncate [@container(min-height:210px)]:block"
              >{`${name}: ${visible.join(", ")}${more > 0 ? ` +${more}` : ""}`}</span>
            ))}
        </>
      }
    />
  );
});
