/*
 * Shows one chat message as a bubble and, under an answer that proposes changes, a card per change
 * with a button to apply it. useActions tracks those cards by position: a press goes through
 * apply, which moves a card from idle to loading and then to applied, or back to idle on failure.
 * Applying several at once runs the same apply on the ones still open. States and keys are made at
 * the first render, so the list of actions must keep its length and order while mounted.
 */
import { useRef, useState } from "react";
import { uuid } from "@/core/lib/ids";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, POSButton } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { type ActionState, ProposedActionChip } from "./ProposedActionChip";
import {
  actionErrorMessage,
  describeAction,
  executeProposedAction,
  fetchPresentPrices,
  isPriceChange,
  type PresentPrices,
  priceRefusal,
  type ProposedAction,
} from "./proposedActions";
import type { AssistantChatMessage } from "./useAssistantChat";

/** The actions of one answer: each is applied once, by itself or with all the others. */
function useActions(actions: readonly ProposedAction[]) {
  const [states, setStates] = useState<readonly ActionState[]>(() => actions.map(() => "idle"));
  const [isApplyingAll, setApplyingAll] = useState(false);
  // A ref and not state, because two presses can come before React renders again and both would
  // still see idle. An index stays in the set after success, so the action cannot run again; a
  // failure takes it out to allow another try.
  const running = useRef(new Set<number>());
  // Kept for as long as the card is mounted, so a second try after a failure sends the same key as
  // the first.
  const [keys] = useState(() => actions.map(() => uuid()));
  const setState = (index: number, state: ActionState) => setStates((known) => known.with(index, state));
  // Without an answer the change is offered all the same: it is checked again when it is applied.
  const offered = useLoaded("prices", async () =>
    actions.some(isPriceChange) ? fetchPresentPrices() : (new Map() as PresentPrices),
  );
  const refusals = actions.map((action) => offered.value && priceRefusal(action, offered.value));

  const apply = async (index: number, isQuiet = false): Promise<boolean> => {
    const action = actions[index];
    if (!action || running.current.has(index)) return false;

    running.current.add(index);
    setState(index, "loading");

    try {
      await executeProposedAction(action, keys[index] ?? "", offered.value);
      setState(index, "applied");
      if (!isQuiet) toast(tr("Action appliquée"), "success");
      return true;
    } catch (error) {
      running.current.delete(index);
      setState(index, "idle");
      // The failure may mean that the price has moved; fresh prices let the card show the reason
      // and block its button.
      if (isPriceChange(action)) offered.reload();
      toast(actionErrorMessage(error), "error");
      return false;
    }
  };

  const idle = actions.flatMap((action, index) =>
    states[index] === "idle" && describeAction(action) && !refusals[index] ? [index] : [],
  );

  const applyAll = async () => {
    setApplyingAll(true);
    // Actions applied earlier one by one count too. With 3 actions, 1 applied before and 1 of the
    // 2 others failing, done is 1 + 1 = 2 and the toast says 2 of 3 applied, 1 in error.
    const before = states.filter((state) => state === "applied").length;
    // apply answers false instead of rejecting, so one failure does not keep the other results
    // from being counted.
    const results = await Promise.all(idle.map((index) => apply(index, true)));
    const done = before + results.filter(Boolean).length;
    setApplyingAll(false);
    if (done === actions.length) toast(tr("{{p0}} actions appliquées", { p0: done }), "success");
    else
      toast(
        tr("{{p0}} sur {{p1}} appliquées, {{p2}} en erreur", {
          p0: done,
          p1: actions.length,
          p2: actions.length - done,
        }),
        "error",
      );
  };

  return { states, refusals, apply, applyAll, isApplyingAll, idleCount: idle.length };
}

function Actions({ actions }: { actions: readonly ProposedAction[] }) {
  const { states, refusals, apply, applyAll, isApplyingAll, idleCount } = useActions(actions);
  // While they run, the actions are loading and idleCount drops to 0; without the second test the
  // button would vanish in the middle of the work.
  const hasSomeToApply = idleCount > 0 || isApplyingAll;

  return (
    <div className="mt-2 flex flex-col gap-2">
      {actions.length > 1 && hasSomeToApply && (
        <POSButton
          variant="secondary"
          size="sm"
          disabled={isApplyingAll}
          onClick={() => void applyAll()}
          className="self-end"
        >
          {isApplyingAll ? tr("Application…") : tr("Tout appliquer ({{p0}})", { p0: idleCount })}
        </POSButton>
      )}
      <ul className="flex flex-col gap-2">
        {actions.map((action, index) => (
          <ProposedActionChip
            key={index}
            action={action}
            state={states[index] ?? "idle"}
            refusal={refusals[index]}
            onApply={() => void apply(index)}
          />
        ))}
      </ul>
    </div>
  );
}

export const AssistantMessage = ({
  message: { role, content, proposedActions },
}: {
  message: AssistantChatMessage;
}) => (
  <li className={cn("flex flex-col", role === "user" ? "items-end" : "items-start")}>
    <p
      className={cn(
        "max-w-[85%] rounded-lg px-3 py-2 text-sm whitespace-pre-wrap wrap-break-word",
        role === "user" ? "bg-action text-action-foreground" : "border border-border bg-surface",
      )}
    >
      {content}
    </p>
    {proposedActions && (
      <div className="w-full">
        <Actions actions={proposedActions} />
      </div>
    )}
  </li>
);
