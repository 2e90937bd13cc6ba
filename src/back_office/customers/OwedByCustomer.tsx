import { leftOfAll } from "@/core/orders/owedFor";
import { customerTranslate } from "@/customers/i18n";
import { formatMoney } from "@/i18n";
import { loadUnpaidOrders } from "@/orders/unpaid/loadUnpaid";
import { asKnown, askDues } from "@/payments/credits/withDue";
import { useLoaded } from "@/ui/page/useLoaded";

/** Undefined where it is nothing, or where nobody can tell now. */
async function owedBy(customerId: string): Promise<string | undefined> {
  const { orders, isLastSeen, isCutOff } = await loadUnpaidOrders();
  const debts = orders.filter((order) => order.customerId === customerId);
  if (isLastSeen || debts.length === 0) return undefined;

  await askDues(debts);
  const left = leftOfAll(debts.map(asKnown));
  if (!left) return undefined;
  return isCutOff ? customerTranslate("au moins {{p0}}", { p0: formatMoney(left) }) : formatMoney(left);
}

/** What a customer owes, for whoever is about to take the name off it. */
export function OwedByCustomer({ customerId }: { customerId: string }) {
  const { value: sum } = useLoaded(customerId, () => owedBy(customerId));

  return (
    // Its place is kept: the buttons below would move under the finger when the answer comes.
    <strong role="status" className="mt-3 block min-h-[3lh] text-error">
      {sum &&
        customerTranslate("Ce client doit encore {{p0}} : plus personne ne saura à qui les demander.", { p0: sum })}
    </strong>
  );
}
