/*
 * Shows a row of toggle buttons from which one value is picked. The parent holds the selection,
 * and a tap reports the key, also when that choice is already selected.
 */
import { cn } from "@/ui/kit";
import { chip, chosenChip, otherChip } from "@/ui/tables/tableStyles";

interface ChoiceChipsProps {
  label: string;
  choices: ReadonlyArray<{ key: string; label: string }>;
  /**
   * Null, or a key that is not among the choices, leaves no button pressed.
   */
  selected: string | null;
  disabled?: boolean;
  onSelect: (key: string) => void;
}

/** One of a few values, with a tap. */
export const ChoiceChips = ({ label, choices, selected, disabled = false, onSelect }: ChoiceChipsProps) => (
  <div role="group" aria-label={label} className="flex flex-wrap gap-2">
    {choices.map((choice) => (
      <button
        key={choice.key}
        type="button"
        aria-pressed={choice.key === selected}
        disabled={disabled}
        onClick={() => onSelect(choice.key)}
        className={cn(chip, "disabled:opacity-50", choice.key === selected ? chosenChip : otherChip)}
      >
        {choice.label}
      </button>
    ))}
  </div>
);
