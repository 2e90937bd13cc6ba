import { tr } from "@/i18n";

/** How long a line may wait before it goes to the kitchen. */
export const HOLD_DELAYS = [
  { minutes: 5, label: "5 min" },
  { minutes: 10, label: "10 min" },
  { minutes: 15, label: "15 min" },
  { minutes: 20, label: "20 min" },
  { minutes: 30, label: "30 min" },
  { minutes: 45, label: "45 min" },
  { minutes: 60, label: "1h" },
] as const;

export function holdLabel(isHeld: boolean | undefined, delayMinutes: number | null | undefined): string {
  if (!isHeld) return tr("Maintenant");
  const delay = HOLD_DELAYS.find(({ minutes }) => minutes === delayMinutes);
  return delay ? tr("Dans {{p0}}", { p0: tr(delay.label) }) : tr("Plus tard");
}

/** The same on the kitchen's ticket, whatever language the cashier reads: the printer translates the whole ticket. */
export function holdOnTicket(delayMinutes: number | null | undefined): { wanted: string; wantedIn?: number } {
  const delay = HOLD_DELAYS.find(({ minutes }) => minutes === delayMinutes);
  return delay ? { wanted: `Dans ${delay.label}`, wantedIn: delay.minutes } : { wanted: "Plus tard" };
}

const EDGE = 8;
const WANTED_HEIGHT = 360;
const LEAST_HEIGHT = 120;

/** Where the menu of a button between these edges opens, and how tall it may be. */
export function holdMenuPlace(
  button: { top: number; bottom: number },
  viewportHeight: number,
): { opensUp: boolean; maxHeight: number } {
  const above = button.top - EDGE;
  const below = viewportHeight - button.bottom - EDGE;
  const opensUp = above >= Math.min(WANTED_HEIGHT, below);
  return { opensUp, maxHeight: Math.max(LEAST_HEIGHT, opensUp ? above : below) };
}
