import { CircleCheck, MonitorSmartphone } from "lucide-react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { customerDisplayFlowStore } from "../../display/customerDisplayFlowStore";
import { DISPLAY_STEP_TITLES } from "../../display/displaySteps";

/** Where the customer is with the questions on their screen. */
export function DisplayFlowBanner() {
  const steps = useStore(customerDisplayFlowStore, (state) => state.steps);
  const step = useStore(customerDisplayFlowStore, (state) => state.step);
  const isConfirmed = useStore(customerDisplayFlowStore, (state) => state.isConfirmed);
  if (step === null) return null;

  const line = "flex min-h-11 items-center gap-2 rounded-md px-3 text-sm font-medium";

  if (step === "done") {
    // A question that ran out of time is not an answer.
    return isConfirmed ? (
      <p role="status" className={cn(line, "bg-success/10 text-success")}>
        <CircleCheck aria-hidden size={18} />
        {tr("Le client a validé sa commande")}
      </p>
    ) : (
      <p role="status" className={cn(line, "bg-surface-2 text-muted")}>
        <MonitorSmartphone aria-hidden size={18} />
        {tr("Sans réponse du client sur son écran")}
      </p>
    );
  }

  return (
    <div role="status" className={cn(line, "bg-info/10 pe-1 text-info")}>
      <MonitorSmartphone aria-hidden size={18} className="shrink-0" />
      <span className="min-w-0 flex-1 py-1.5">
        {tr("Écran client")} · {DISPLAY_STEP_TITLES[step]} ({steps.indexOf(step) + 1}/{steps.length}){" "}
        {tr("— en attente du client…")}
      </span>
      <button
        type="button"
        onClick={() => customerDisplayFlowStore.getState().skip()}
        className={cn(ds.button.base, ds.focusRing, "h-11 px-3 text-sm")}
      >
        {tr("Passer")}
      </button>
    </div>
  );
}
