/*
 * Draws one proposed change as a row: its label, what it will do, a warning if it would be
 * refused, and the button to apply it. It keeps no state; the owner passes the state in and does
 * the work in onApply. The button can be pressed only while the state is idle, the action has a
 * description and there is no refusal.
 */
import { Check, LoaderCircle, WandSparkles } from "lucide-react";
import { tr } from "@/i18n";
import { POSButton } from "@/ui/kit";
import { describeAction, type ProposedAction } from "./proposedActions";

export type ActionState = "idle" | "loading" | "applied";

interface ProposedActionChipProps {
  action: ProposedAction;
  state: ActionState;
  /** Why it would be refused. */
  refusal: string | undefined;
  onApply: () => void;
}

export function ProposedActionChip({ action, state, refusal, onApply }: ProposedActionChipProps) {
  // Without a description the action cannot be applied. A null target then tells a thing that does
  // not exist here from an action that this till cannot read.
  const says = describeAction(action);

  return (
    <li className="flex items-center gap-2 rounded-md border border-border bg-surface p-2 text-sm">
      <WandSparkles aria-hidden size={18} className="shrink-0 text-action-text" />
      <span className="min-w-0 flex-1">
        <span className="block truncate font-semibold">{action.label}</span>
        <span className="block text-xs text-muted wrap-break-word">
          {says ??
            (action.target === null ? tr("Introuvable dans cet établissement") : tr("Action inconnue de cette caisse"))}
        </span>
        {state !== "applied" && refusal && (
          <span className="mt-1 block text-xs font-semibold text-warning">{refusal}</span>
        )}
      </span>
      <POSButton
        variant={state === "applied" ? "ghost" : "action"}
        size="sm"
        disabled={state !== "idle" || !says || Boolean(refusal)}
        onClick={onApply}
        className="shrink-0"
      >
        {state === "loading" && <LoaderCircle aria-hidden size={16} className="animate-spin" />}
        {state === "applied" && <Check aria-hidden size={16} />}
        {state === "applied" ? tr("Appliqué") : tr("Appliquer")}
      </POSButton>
    </li>
  );
}
