import type { Store } from "../kernel/store";

/**
 * What a simulated terminal does with a payment:
 * - `accept` after two seconds, `refuse`, or `slow`: it accepts after forty seconds;
 * - `silent`: the card is charged, and the till never hears of it unless it asks;
 * - `lost`: nothing is charged, and the till never hears of that either.
 */
export type SimulatedOutcome = "accept" | "refuse" | "slow" | "silent" | "lost";

const OUTCOMES: Readonly<Record<SimulatedOutcome, { seconds: number; isAccepted: boolean; answers: boolean }>> = {
  accept: { seconds: 2, isAccepted: true, answers: true },
  refuse: { seconds: 2, isAccepted: false, answers: true },
  slow: { seconds: 40, isAccepted: true, answers: true },
  silent: { seconds: 2, isAccepted: true, answers: false },
  lost: { seconds: 20, isAccepted: false, answers: false },
};

/** The cents of the amount choose, so that every outcome can be tried at a till: 12,66 is refused. */
const BY_CENTS: Readonly<Record<number, SimulatedOutcome>> = { 66: "refuse", 67: "slow", 68: "silent", 69: "lost" };

const isOutcome = (value: unknown): value is SimulatedOutcome =>
  typeof value === "string" && Object.hasOwn(OUTCOMES, value);

/** How the simulator of one restaurant behaves, over `TPE_SIMULATOR` and the cents of the amount. */
export interface SimulatorSetting {
  outcome?: SimulatedOutcome;
  seconds?: number;
}
export const SIMULATOR_SETTING = "tpe-simulator";

export function simulatePayment(store: Store, restaurantId: string, cents: number, now: Date) {
  const setting = store.setting<SimulatorSetting>(restaurantId, SIMULATOR_SETTING, {});
  const wanted = process.env.TPE_SIMULATOR;
  const name = setting.outcome ?? (isOutcome(wanted) ? wanted : undefined) ?? BY_CENTS[cents % 100] ?? "accept";
  const { seconds, isAccepted, answers } = OUTCOMES[name];

  return {
    isAccepted,
    answers,
    decidedAt: new Date(now.getTime() + (setting.seconds ?? seconds) * 1000).toISOString(),
  };
}
