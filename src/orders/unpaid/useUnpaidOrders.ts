import { useEffect, useMemo, useState } from "react";
import { fetchDeferredOrders } from "@/core/cash/cashService";
import { toast } from "@/core/notify/notifStore";
import { isOlder, type Order } from "@/core/orders/order";
import { isDeferredUnpaid } from "@/core/orders/orderCapabilities";
import { describeReminderResult, sendCustomerReminders } from "@/customers/reminders";
import { tr } from "@/i18n";
import type { ConfirmPayment } from "@/orders/detail/usePayment";
import { takePayment } from "@/orders/money/takePayment";
import { onOrderHeard } from "@/orders/ordersStore";
import { useMissedOrders } from "@/orders/useMissedOrders";
import { useOwed } from "@/payments/credits/useOwed";
import { useLoaded } from "@/ui/page/useLoaded";
import { loadUnpaidOrders, withHeard } from "./loadUnpaid";

const load = () =>
  loadUnpaidOrders().catch((error: unknown) => {
    toast(tr("Erreur de chargement des impayés"), "error");
    throw error;
  });

/** The latest that was said of each order while this screen is open. */
function useHeardOrders(): ReadonlyMap<string, Order> {
  const [heard, setHeard] = useState<ReadonlyMap<string, Order>>(new Map());
  useEffect(
    () =>
      onOrderHeard((order) =>
        setHeard((before) => {
          const known = before.get(order.id);
          return known && isOlder(order, known) ? before : new Map(before).set(order.id, order);
        }),
      ),
    [],
  );
  return heard;
}

/** The orders that customers still owe: collected, reminded of, or paid in part. */
export function useUnpaidOrders() {
  const { value, error, isLoading, reload } = useLoaded("unpaid", load);
  useMissedOrders(reload);
  const heard = useHeardOrders();
  const { isLastSeen = false, isCutOff = false } = value ?? {};
  const known = useOwed(useMemo(() => (value ? withHeard(value.orders, heard.values()) : []), [value, heard]));
  const orders = useMemo(() => known.filter(isDeferredUnpaid), [known]);
  /** All that is owed is known: whoever goes by the sum of a part takes the rest for paid. */
  const isWhole = value !== undefined && !isLastSeen;
  // Each debt that is settled changes the figures, on whatever till.
  const { value: summary } = useLoaded(`${isWhole} ${orders.length}`, fetchDeferredOrders, { keepsLast: true });
  const [selectedId, select] = useState<string>();
  const [isReminding, setReminding] = useState(false);

  const remind = async (ids: readonly string[]) => {
    if (isReminding || ids.length === 0) return;
    setReminding(true);

    try {
      const { text, tone } = describeReminderResult(await sendCustomerReminders(ids));
      toast(text, tone === "warning" ? "info" : tone);
    } catch {
      toast(tr("Relance impossible : réessaie dans un instant"), "error");
    } finally {
      setReminding(false);
    }
  };

  const collect: ConfirmPayment = async (...payment) => {
    // Somebody may have gone on to the next order meanwhile. The list hears of what is paid: reading it anew takes a
    // request for each older debt at a plain server.
    if (await takePayment(...payment)) select((current) => (current === selectedId ? undefined : current));
  };

  return {
    orders,
    isLastSeen,
    isCutOff,
    isWhole,
    summary,
    /** Only before the first answer: a list that is brought up to date stays where it is. */
    isLoading: isLoading && value === undefined,
    isReloading: isLoading,
    /** Nothing is known of what is owed. */
    hasFailed: Boolean(error) && value === undefined,
    selected: known.find(({ id }) => id === selectedId),
    select,
    reload,
    isReminding,
    remind,
    collect,
  };
}
