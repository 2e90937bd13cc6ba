import { isLess } from "@/core/lib/money";
import { notifStore, toastAll } from "@/core/notify/notifStore";
import { formatMoney, tr } from "@/i18n";
import type { SentQuantity } from "@/tables/rules/sentLines";
import { visitOf } from "@/tables/rules/sessions";
import type { TableSession } from "@/tables/store/tableData";
import { sessionOf, sessionOfVisit, tableStore } from "@/tables/store/tableStore";
import { labelOfTable } from "@/tables/tableName";

interface DishPrice {
  name: string;
  /** What the table showed for one of them. */
  told: number;
  charged: number;
}

export const pricesOf = (sent: readonly SentQuantity[]): DishPrice[] =>
  sent.flatMap(({ ordered, charged }) =>
    ordered && charged
      ? [{ name: ordered.name, told: ordered.originalPrice ?? ordered.price, charged: charged.originalPrice }]
      : [],
  );

const subjectOf = (guests: TableSession): string => `prices:${visitOf(guests)}`;

/**
 * A server sells at its prices of the moment at which it hears of a dish: happy hour may have ended since the guests
 * ordered it. The message waits until somebody has noted it, for they would find out from the bill.
 */
export function tellNewPrices(tableId: string, dishes: readonly DishPrice[]): void {
  const session = sessionOf(tableId);
  const texts = dishes
    .filter(({ told, charged }) => isLess(told, charged))
    .map(({ name, told, charged }) =>
      tr("{{p0}} {{p1}} au lieu de {{p2}}", { p0: name, p1: formatMoney(charged), p2: formatMoney(told) }),
    );

  if (texts.length === 0 || !session) return;

  toastAll(
    texts,
    (all) =>
      tr("{{p0}} : les prix ont changé avant l'envoi. {{p1}}. Préviens les clients.", {
        p0: labelOfTable(tableId),
        p1: all.join(", "),
      }),
    "warning",
    { about: subjectOf(session), concerns: tableId, link: `/tables/${tableId}` },
  );
}

// They have paid and gone: nobody can tell them any more.
tableStore.subscribe(({ sessions }, { sessions: before }) => {
  if (sessions === before) return;
  for (const guests of Object.values(before))
    if (!sessions[guests.tableId] && !sessionOfVisit(visitOf(guests)))
      notifStore.getState().settleNotif(subjectOf(guests));
});
