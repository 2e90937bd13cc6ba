export const PIN_LENGTH = 4;

/** Four digits, never four times the same one. */
export function generatePin(random: () => number = Math.random): string {
  for (;;) {
    const pin = String(Math.floor(random() * 10_000)).padStart(PIN_LENGTH, "0");
    if (new Set(pin).size > 1) return pin;
  }
}

export const readPin = (text: string): string => text.replaceAll(/\D/g, "").slice(0, PIN_LENGTH);
