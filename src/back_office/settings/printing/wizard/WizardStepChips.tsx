import { Check } from "lucide-react";
import { useEffect, useRef } from "react";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { type WizardStep, type ZoneWizardState, wizardStepProblem, zoneWizardStepLabel } from "../model/zoneWizard";

interface WizardStepChipsProps {
  steps: readonly WizardStep[];
  state: ZoneWizardState;
  current: number;
  onOpen: (position: number) => void;
}

/** The way through the wizard. A step opens once all before it are done. */
export function WizardStepChips({ steps, state, current, onOpen }: WizardStepChipsProps) {
  const firstProblem = steps.findIndex((step) => wizardStepProblem(step, state) !== null);
  const last = firstProblem === -1 ? steps.length - 1 : firstProblem;
  const list = useRef<HTMLOListElement>(null);
  // A phone shows three of them.
  useEffect(
    () => void list.current?.children[current]?.scrollIntoView({ block: "nearest", inline: "center" }),
    [current],
  );

  return (
    <nav aria-label={tr("Étapes")} className="shrink-0 border-b border-border bg-surface">
      <ol ref={list} className="mx-auto flex max-w-5xl gap-2 overflow-x-auto px-5 py-2.5">
        {steps.map((step, position) => {
          const isCurrent = position === current;
          const isDone = position < current && wizardStepProblem(step, state) === null;

          return (
            <li key={step.kind === "zone" ? step.zoneId : step.kind} className="shrink-0">
              <button
                type="button"
                aria-current={isCurrent ? "step" : undefined}
                disabled={position > last}
                onClick={() => onOpen(position)}
                className={cn(
                  "focus-halo flex h-11 items-center gap-2 rounded-full border px-4 text-sm font-semibold transition-colors disabled:opacity-50",
                  isCurrent
                    ? "border-action bg-action text-action-foreground"
                    : "border-border text-main can-hover:bg-surface-2",
                )}
              >
                {isDone ? <Check aria-hidden size={16} /> : <span className="tabular-nums">{position + 1}</span>}
                {zoneWizardStepLabel(step, state)}
              </button>
            </li>
          );
        })}
      </ol>
    </nav>
  );
}
