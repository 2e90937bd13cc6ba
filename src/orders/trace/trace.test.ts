import { expect, it } from "vitest";
import type { TraceEntry } from "@/core/orders/service/orderTrace";
import { traceEntryFacts } from "./traceFacts";

const facts = (action: string, detail: object = {}, label?: string) =>
  traceEntryFacts({
    id: "1",
    at: "2026-04-01T12:00:00.000Z",
    action,
    detail,
    ...(label ? { label } : {}),
  } as TraceEntry);

const said = (...entry: Parameters<typeof facts>) => {
  const { title, note, amount, viaWaiterApp } = facts(...entry);
  return [title, note, amount, viaWaiterApp && "app"].filter(Boolean).join(" | ");
};

it("says what happened to an order", () => {
  expect([
    said("DISCOUNT_APPLIED", { scope: "line", discountType: "percent", discountValue: 100 }),
    said("DISCOUNT_APPLIED", { discountType: "percent", discountValue: 15 }),
    said("DISCOUNT_APPLIED", { removed: true }),
    said("TABLE_HANDOFF", { type: "WAITER_CHANGED", fromName: "Léa", toName: " Hugo " }),
    said("TABLE_HANDOFF", { type: "LATER", fromName: "Léa" }, "T4"),
    said("ORDER_CREATED", { source: "CLICK_COLLECT", amount: 0 }),
    said("ORDER_CREATED", { source: "KIOSK", amount: 12 }),
    said("ORDER_ADJUSTMENT", { delta: 0, amount: 4.5 }),
    said("ORDER_FINALIZED", { total: 12, amount: 5 }),
    said("ORDER_ITEM_MOVED", { toTable: "T2" }),
    said("ORDER_ITEM_MOVED", { toTable: "Table 12" }),
    said("STAFF_ACTION", { source: "WAITER_APP" }, "Couverts changés"),
  ]).toEqual([
    "Remise sur un article | offert",
    "Remise sur la commande | -15 %",
    "Remise sur la commande | retirée",
    "Table reprise par un autre serveur | Léa → Hugo | app",
    "Table reprise | Léa → T4",
    "Commande créée",
    "Commande créée (borne) | 12",
    "Commande modifiée | 4.5",
    "Vente encaissée | 12",
    "Article déplacé | → Table T2",
    "Article déplacé | → Table 12",
    "Couverts changés | app",
  ]);
  expect(
    facts("ORDER_CREATED", {
      lines: [
        { quantity: 0, options: ["sans sel"] },
        { name: "Thé", quantity: 2 },
      ],
    }).lines,
  ).toEqual([
    { name: "?", quantity: 1, options: ["sans sel"] },
    { name: "Thé", quantity: 2, options: [] },
  ]);
});
