import type { OrderRecord, PaymentRecord } from "../../server/model";
import { CARD_DISHES, type Passage, priceOf } from "./doors";
import { markOfOrder } from "./marks";
import { cents, money, sum } from "./money";

/**
 * What went through all doors is in the end what people ordered, paid and got back, with one kitchen ticket for each
 * change.
 */
export function passageProblems(
  passages: readonly Passage[],
  kitchenTickets: readonly string[],
  orders: readonly OrderRecord[],
  payments: readonly PaymentRecord[],
  heard: readonly string[],
): string[] {
  return passages.flatMap((passage) => {
    const { mark, number, dishes, given, credited, state, customer, papers, unsurePapers } = passage;
    const problems = [...passage.surprises];

    const compare = (what: string, seen: number, expected: number) => {
      if (seen !== expected) problems.push(`${what} ${money(seen)} in place of ${money(expected)}`);
    };

    const [order, ...others] = orders.filter((entry) => markOfOrder(entry) === mark);
    if (!order || others.length > 0)
      return [`${mark} has ${others.length + (order ? 1 : 0)} orders: ${passage.steps.join(", ")}`];

    const legs = payments.filter(({ orderId }) => orderId === order.id);
    const ofNotes = ({ method }: PaymentRecord) => method === "CREDIT_NOTE";
    compare(
      "The till has money of",
      sum(
        legs.filter((leg) => !ofNotes(leg)),
        ({ amount }) => amount,
      ),
      given,
    );
    compare("It gave credit notes of", -sum(legs.filter(ofNotes), ({ amount }) => amount), credited);
    compare("It costs", cents(order.total), priceOf(passage));
    if (state === "paid")
      compare("It was paid with", given - credited, cents(order.total + order.tip - (order.refundedAmount ?? 0)));

    for (const dish of CARD_DISHES) {
      const there = order.items.reduce(
        (total, { productId, quantity }) => (productId === dish ? total + quantity : total),
        0,
      );

      if (there !== (dishes[dish] ?? 0)) problems.push(`It has ${there} ${dish} in place of ${dishes[dish] ?? 0}`);
    }

    const stateNow =
      order.paymentStatus === "REFUNDED"
        ? "refunded"
        : order.status === "CANCELLED"
          ? "cancelled"
          : order.isFinalized
            ? "paid"
            : "unpaid";

    if (stateNow !== state) problems.push(`It is ${stateNow} in place of ${state}`);
    if (order.customerName !== customer) problems.push(`It is of ${order.customerName} in place of ${customer}`);
    // After midnight somebody else has its number. A ticket of changes names the number only.
    const isOfOthers = (ticket: string) => /\b[A-Z]{1,2}\d{4}\b/.test(ticket);
    const printed = kitchenTickets
      .slice(passage.papersBefore)
      .filter(
        (ticket) => ticket.includes(mark) || (new RegExp(`N° ?#?${number}\\b`).test(ticket) && !isOfOthers(ticket)),
      );
    // Somebody is asked to look whether these are out.
    const doubted = heard.filter((text) => text.includes(`#${number} `) && /tickets sont sortis/.test(text)).length;
    if (printed.length > papers || printed.length < papers - doubted - unsurePapers)
      problems.push(`The kitchen has ${printed.length} tickets in place of ${papers}:\n${printed.join("\n")}`);

    return problems.length === 0
      ? []
      : [`${mark} (#${number}): ${problems.join("; ")}. What was done: ${passage.steps.join(", ")}`];
  });
}
