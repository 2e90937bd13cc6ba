/** Reads the tip of the sale under way; the cart says how. */
let readTip: () => number | null | undefined = () => null;

/** The cart stands above printing, so it tells where its tip is. */
export const readUnsoldTipFrom = (read: typeof readTip): void => {
  readTip = read;
};

export const unsoldTip = (): number | null | undefined => readTip();
