import { cn } from "@/ui/kit";

interface ChoiceChipsProps {
  label: string;
  choices: ReadonlyArray<{ id: string; name: string }>;
  chosen: readonly string[];
  /** What is chosen now, in the order of the choosing. */
  onChange: (chosen: string[]) => void;
}

/** Records that are switched on and off one by one. */
export const ChoiceChips = ({ label, choices, chosen, onChange }: ChoiceChipsProps) => (
  <div
    role="group"
    aria-label={label}
    className="flex max-h-56 flex-wrap gap-2 overflow-y-auto overscroll-contain p-0.5"
  >
    {choices.map(({ id, name }) => {
      const isChosen = chosen.includes(id);

      return (
        <button
          key={id}
          type="button"
          aria-pressed={isChosen}
          onClick={() => onChange(isChosen ? chosen.filter((other) => other !== id) : [...chosen, id])}
          className={cn(
            "focus-halo min-h-11 rounded-md border px-3 text-sm font-semibold",
            isChosen ? "border-action-text bg-action/12 text-action-text" : "border-border bg-surface text-muted",
          )}
        >
          {name}
        </button>
      );
    })}
  </div>
);
