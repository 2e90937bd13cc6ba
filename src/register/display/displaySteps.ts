import type { CustomerDisplayAction } from "@/core/display/displayMessages";
import { asList, isRecord } from "@/core/lib/json";
import { normalizePhoneFr } from "@/core/lib/phone";
import { tr } from "@/i18n";

/** What the customer is asked on their screen while the payment dialog is open, in this order. */
export type DisplayStep = "loyalty" | "confirm" | "tip";

/** What the customer's screen shows above the cart. After the last question it invites the customer to pay. */
export type DisplayPrompt =
  | { step: "loyalty" }
  | { step: "confirm" }
  | { step: "tip"; options: number[] }
  | { step: "pay" };

export type FlowAnswer = Extract<
  CustomerDisplayAction,
  { type: "loyalty-phone" | "loyalty-skip" | "confirm" | "report-error" | "tip" }
>;

/** Nobody waits longer for a customer who does not look at the screen. */
export const DISPLAY_STEP_TIMEOUTS: Readonly<Record<DisplayStep, number>> = {
  loyalty: 45_000,
  confirm: 60_000,
  tip: 15_000,
};

export const DISPLAY_STEP_TITLES: Readonly<Record<DisplayStep, string>> = {
  get loyalty() {
    return tr("Fidélité");
  },
  get confirm() {
    return tr("Validation de la commande");
  },
  get tip() {
    return tr("Pourboire");
  },
};

export const DEFAULT_TIP_OPTIONS: readonly number[] = [1, 2, 5];

const MAX_TIP = 100;

interface FlowFacts {
  loyaltyEnabled: boolean;
  hasCustomerPhone: boolean;
  tipEnabled: boolean;
}

export const buildDisplaySteps = ({ loyaltyEnabled, hasCustomerPhone, tipEnabled }: FlowFacts): DisplayStep[] => [
  ...(loyaltyEnabled && !hasCustomerPhone ? (["loyalty"] as const) : []),
  "confirm",
  ...(tipEnabled ? (["tip"] as const) : []),
];

export const nextDisplayStep = (steps: readonly DisplayStep[], step: DisplayStep): DisplayStep | undefined =>
  steps[steps.indexOf(step) + 1];

export const displayStepMessage = (step: DisplayStep): DisplayPrompt =>
  step === "tip" ? { step, options: [...DEFAULT_TIP_OPTIONS] } : { step };

const STEP_OF: Readonly<Record<FlowAnswer["type"], DisplayStep>> = {
  "loyalty-phone": "loyalty",
  "loyalty-skip": "loyalty",
  confirm: "confirm",
  "report-error": "confirm",
  tip: "tip",
};

/** An answer to a question that is no longer asked must not answer the next one. */
export const actionMatchesStep = (answer: Pick<FlowAnswer, "type">, step: DisplayStep): boolean =>
  STEP_OF[answer.type] === step;

/** Reads an answer that came from the customer's screen. */
export function parseFlowAnswer(message: unknown): FlowAnswer | undefined {
  if (!isRecord(message)) return undefined;

  switch (message.type) {
    case "loyalty-phone": {
      const phone = normalizePhoneFr(message.phone);
      return phone === undefined ? undefined : { type: "loyalty-phone", phone };
    }

    case "loyalty-skip":
    case "confirm":
    case "report-error":
      return { type: message.type };

    case "tip": {
      const { amount } = message;
      return typeof amount === "number" && amount >= 0 && amount <= MAX_TIP ? { type: "tip", amount } : undefined;
    }

    default:
      return undefined;
  }
}

/** The display's side: reads the question that came with the cart. */
export function parseDisplayStep(prompt: unknown): DisplayPrompt | undefined {
  if (!isRecord(prompt)) return undefined;

  const { step } = prompt;
  if (step === "loyalty" || step === "confirm" || step === "pay") return { step };
  if (step !== "tip") return undefined;

  const options = asList(prompt.options).filter(
    (option): option is number => typeof option === "number" && Number.isFinite(option) && option > 0,
  );

  return { step, options: options.length > 0 ? options : [...DEFAULT_TIP_OPTIONS] };
}
