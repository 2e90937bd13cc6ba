import { useRef } from "react";

/**
 * An amount under the fingers. What was suggested or chosen with one tap is not the beginning of what is typed after
 * it: 50 € and then "20" are 20 €, not 5020 €. A point and a zero go on with it, as in 100 € and one more zero.
 */
export function useTypedAmount<Amount extends string | null>(
  amount: Amount,
  setAmount: (amount: Amount) => void,
  nothing: Amount,
) {
  // A quick key is there before the digits are drawn.
  const latest = useRef(amount);
  const isTyping = useRef(false);

  const put = (next: Amount) => {
    latest.current = next;
    setAmount(next);
  };

  return {
    latest,
    choose: (chosen: Amount) => {
      isTyping.current = false;
      put(chosen);
    },
    /** False for a key that means nothing to an amount. */
    type: (press: (current: Amount) => Amount | undefined): boolean => {
      const begun = press(nothing);
      const continued = press(latest.current);
      if (begun === undefined || continued === undefined) return false;

      put(!isTyping.current && Number(begun) > 0 ? begun : continued);
      isTyping.current = true;
      return true;
    },
  };
}
