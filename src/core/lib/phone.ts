/** A French phone number as ten digits, however it was typed; undefined when it is none. */
export function normalizePhoneFr(text: unknown): string | undefined {
  if (typeof text !== "string") return undefined;
  const digits = text.replace(/\D/g, "");
  const national = digits.length === 11 && digits.startsWith("33") ? `0${digits.slice(2)}` : digits;
  return /^0[1-9]\d{8}$/.test(national) ? national : undefined;
}

export function samePhoneFr(a: unknown, b: unknown): boolean {
  const phone = normalizePhoneFr(a);
  return phone !== undefined && phone === normalizePhoneFr(b);
}

/** Digits by pairs, as people read them out: "06 12 34 56 78". */
export const formatPhone = (digits: string): string => digits.replace(/(\d{2})(?=\d)/g, "$1 ");
