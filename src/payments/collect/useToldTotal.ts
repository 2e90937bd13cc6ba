import { useState } from "react";
import { toast } from "@/core/notify/notifStore";
import { totalChangedMessage } from "@/core/payments/paymentRules";

/**
 * Cash is counted by heart, for the total that the customer was told when the dialog opened. Another one may come by
 * itself, as with a customer who is found late and has a discount: the first press then says so and takes nothing.
 * `told` is the `data-meaning` of what takes the money, or the second tap of a double tap would take it.
 */
export function useToldTotal(total: number): { told: number; isTold: () => boolean } {
  const [told, setTold] = useState(total);

  const isTold = () => {
    if (told === total) return true;
    setTold(total);
    toast(totalChangedMessage({ localTotal: told, serverTotal: total }), "error");
    return false;
  };

  return { told, isTold };
}
