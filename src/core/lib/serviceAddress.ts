const originOf = (address: string | null | undefined): string | undefined =>
  address && URL.canParse(address.trim()) ? new URL(address.trim()).origin : undefined;

/**
 * Whether what is kept for one address would go to another service. A key belongs to the one that it was given for,
 * and the same host without encryption is another one: anybody on the way could read the key.
 */
export const isOtherService = (before: string | null | undefined, now: string | null | undefined): boolean =>
  originOf(before) !== originOf(now);

/** Whether a key may be sent there at all. */
export const isWebAddress = (text: string): boolean => URL.canParse(text) && /^https?:$/.test(new URL(text).protocol);
