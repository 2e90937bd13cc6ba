import { createStore } from "zustand/vanilla";
import { setDisplayPrompt } from "@/core/display/cartDisplay";
import { isDisplayOpen } from "@/core/display/displayTransport";
import { onLogout } from "@/core/session/restaurantSession";
import { CartStore, onOtherCart } from "../cart/CartStore";
import { applyLoyaltyPhone } from "./applyLoyaltyPhone";
import {
  actionMatchesStep,
  buildDisplaySteps,
  DISPLAY_STEP_TIMEOUTS,
  type DisplayStep,
  displayStepMessage,
  type FlowAnswer,
  nextDisplayStep,
} from "./displaySteps";

export interface DisplayFlowOptions {
  loyaltyEnabled: boolean;
  tipEnabled: boolean;
  /** The customer says that something in the order is wrong. */
  onReportError: () => void;
}

interface DisplayFlowState {
  /** Empty while the customer is asked nothing. */
  steps: DisplayStep[];
  step: DisplayStep | "done" | null;
  /**
   * The customer pressed "Je confirme" themselves. `done` alone does not say so: a question also ends by its
   * time-out, by "Passer" and by the choice of a payment.
   */
  isConfirmed: boolean;
  start: (options: DisplayFlowOptions) => Promise<void>;
  skip: () => void;
  finish: () => void;
  stop: () => void;
  handleAction: (answer: FlowAnswer) => void;
}

const NO_FLOW = { steps: [], step: null, isConfirmed: false } satisfies Partial<DisplayFlowState>;

/** Walks the customer through the questions on their screen while the cashier prepares the payment. */
export const customerDisplayFlowStore = createStore<DisplayFlowState>()((set, get) => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let reportError: (() => void) | undefined;
  /** Which start is meant: the display may answer after the payment was chosen or given up. */
  let run = 0;

  const enter = (step: DisplayStep | "done") => {
    clearTimeout(timer);
    set({ step });

    if (step === "done") {
      setDisplayPrompt({ step: "pay" });
      return;
    }

    setDisplayPrompt(displayStepMessage(step));
    timer = setTimeout(() => get().skip(), DISPLAY_STEP_TIMEOUTS[step]);
  };

  return {
    ...NO_FLOW,

    start: async ({ loyaltyEnabled, tipEnabled, onReportError }) => {
      const started = ++run;
      if (!(await isDisplayOpen()) || started !== run) return;

      const { customer, tip } = CartStore.getState();
      const steps = buildDisplaySteps({
        loyaltyEnabled,
        hasCustomerPhone: Boolean(customer?.phone?.trim()),
        tipEnabled: tipEnabled && tip === 0,
      });

      reportError = onReportError;
      set({ steps, isConfirmed: false });
      enter(steps[0] ?? "done");
    },

    skip: () => {
      const { steps, step } = get();
      if (step !== null && step !== "done") enter(nextDisplayStep(steps, step) ?? "done");
    },

    finish: () => {
      run += 1;
      const { step } = get();
      if (step !== null && step !== "done") enter("done");
    },

    stop: () => {
      run += 1;
      clearTimeout(timer);
      reportError = undefined;
      if (get().step === null) return;

      set(NO_FLOW);
      setDisplayPrompt(null);
    },

    handleAction: (answer) => {
      const { step, skip, stop } = get();
      if (step === null || step === "done" || !actionMatchesStep(answer, step)) return;

      if (answer.type === "report-error") {
        const tellCashier = reportError;
        stop();
        tellCashier?.();
        return;
      }

      if (answer.type === "tip") CartStore.getState().setTip(answer.amount);
      if (answer.type === "confirm") set({ isConfirmed: true });
      skip();
      // After the question: the cart's new customer would end it as well, and the next one with it.
      if (answer.type === "loyalty-phone") void applyLoyaltyPhone(answer.phone);
    },
  };
});

const stopFlow = () => customerDisplayFlowStore.getState().stop();

onLogout(stopFlow);
// Lines added while the last customer paid are the next customer's: the cart is then never empty in between.
onOtherCart(stopFlow);
// The cashier has chosen the customer meanwhile: a number typed now would take the order, and what it owes, from them.
CartStore.subscribe(({ customer }) => {
  const { step, skip } = customerDisplayFlowStore.getState();
  if (step === "loyalty" && customer?.phone?.trim()) skip();
});
