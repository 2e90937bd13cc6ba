const hostOf = (address: string | null | undefined): string | undefined => {
  try {
    return address ? new URL(address).host : undefined;
  } catch {
    return undefined;
  }
};

/** Whether what is kept for one address would go to another one. A key belongs to the service that it was given for. */
export const isOtherHost = (before: string | null | undefined, now: string | null | undefined): boolean => hostOf(before) !== hostOf(now);

/** Whether a key may be sent there at all. */
export const isWebAddress = (text: string): boolean => /^https?:$/.test(URL.canParse(text) ? new URL(text).protocol : "");
