import { vi } from "vitest";
import type { BackEnd } from "@/core/testing/backEnd";
import { COUNTER, KITCHEN } from "@/printing/testing/shell";
import { wholeRest } from "@/tables/rules/lines";
import type { PayerLoyaltyChoice } from "@/tables/rules/paymentRecords";
import { amountForSelection } from "@/tables/rules/totals";
import type { PaymentLeg, PaymentSelectionEntry } from "@/tables/store/tableData";
import { COMPTOIR } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";

export const TABLE = "table-5";
export const BAR = "virtual://bar";
const restaurantId = COMPTOIR.id;

/** Tells the orders that are made from now on from those of the demo restaurant and of earlier tests. */
export function newOrders({ context }: BackEnd): (orderId: string) => boolean {
  const before = new Set(
    kinds(context.store)
      .orders.list(restaurantId)
      .map(({ id }) => id),
  );

  return (orderId) => !before.has(orderId);
}

/** A page that was left must not go on with its tables: its timers are still there. */
let endFormerPage = (): void => undefined;

/** The page of the till. Opened again, it has nothing but what the device has kept. */
export async function openTillPage(backEnd: BackEnd) {
  globalThis.dispatchEvent(new Event("pagehide"));
  endFormerPage();
  vi.resetModules();
  const [{ authStore }, { getDeviceId }, { businessStore }, { deviceSettingsStore }, { fetchMenu }] = await Promise.all(
    [
      import("@/core/session/authStore"),
      import("@/core/session/device"),
      import("@/core/business/businessStore"),
      import("@/settings/device/deviceSettingsStore"),
      import("@/core/menu/menuService"),
    ],
  );
  const { sessions } = backEnd.context;
  const account = sessions.accounts.get(restaurantId, "claire");
  authStore
    .getState()
    .setAuth(
      sessions.open(restaurantId, account, getDeviceId()),
      { id: "claire", email: account.email, name: "Claire", role: "ADMIN", restaurantId },
      "",
    );
  businessStore.setState({ features: { ...businessStore.getState().features, sharedFloorPlan: true } });
  const { setPrinters, setAutoPrintKitchen, setKitchenPrinterRoutes } = deviceSettingsStore.getState();
  setPrinters(COUNTER, KITCHEN);
  setAutoPrintKitchen(true);
  setKitchenPrinterRoutes([
    { id: "bar", name: "Bar", printerPath: BAR, categoryIds: ["boissons"], productIds: [], copies: 1, enabled: true },
  ]);
  await fetchMenu(restaurantId);
  const [
    { tableStore },
    { floorPlan },
    { sendTableItemsToKitchen },
    { sendTableModifications, stageLineCancel },
    pay,
    { readTableBill },
  ] = await Promise.all([
    import("@/tables/store/tableStore"),
    import("@/tables/floor/floorPlan"),
    import("@/kitchen/table/sendTableItems"),
    import("@/kitchen/table/tableChanges"),
    import("../settlement/service/payTable"),
    import("../settlement/service/tableBillStore"),
  ]);

  endFormerPage = () => tableStore.setState({ sessions: {} });
  await floorPlan.loadFloorPlanFromBackend();
  const session = (id = TABLE) => tableStore.getState().sessions[id];
  const table = (tableId: string) => ({ tableId, kitchenNote: "", vatRateOf: () => 10 });

  const lineOf = (name: string, id = TABLE) => {
    const line = session(id)?.items.find((item) => item.name.includes(name) && item.paidQuantity < item.quantity);
    if (!line) throw new Error(`${name} is not on ${id}`);
    return line;
  };

  const send = (isWanted: (line: { isHeld?: boolean | undefined }) => boolean, id = TABLE) =>
    sendTableItemsToKitchen({
      tableId: id,
      tableName: "5",
      restaurantId,
      items: session(id)?.items.filter((line) => !line.sent && isWanted(line)) ?? [],
    });

  return {
    deviceId: getDeviceId(),
    store: tableStore.getState,
    session,
    send,
    lineOf,
    stageCancel: (name: string, reason: string) => stageLineCancel(TABLE, lineOf(name), 1, reason),
    sendModifications: () => sendTableModifications(TABLE),
    left: async (id = TABLE) => {
      await readTableBill(id);
      const open = session(id);
      return open ? pay.figuresOf(open).left : 0;
    },
    pay: (
      names: string[],
      method: "CASH" | "COUNTER",
      shown: number,
      loyalty?: PayerLoyaltyChoice,
      legs?: readonly PaymentLeg[],
    ) =>
      pay.payTableSelection(table(TABLE), {
        selection: names.map((name) => ({ itemId: lineOf(name).id, quantity: 1 })),
        method,
        shown,
        loyalty,
        legs,
      }),
    /** What one guest pays who had these, at most so many of each; all of it, when there is nobody else. */
    payUnits: async (
      id: string,
      isChosen: (units: PaymentSelectionEntry) => boolean,
      method: "CASH" | "COUNTER",
      most = Infinity,
    ) => {
      await readTableBill(id);
      const open = session(id);
      if (!open?.items.length) return { outcome: "refused", amount: 0 };

      const { totals, left } = pay.figuresOf(open);
      const selection = wholeRest(open)
        .filter(isChosen)
        .map((units) => ({ ...units, quantity: Math.min(units.quantity, most) }));
      const amount = left <= 0 ? left : amountForSelection(open, totals, selection).amount;

      return {
        outcome: await pay.payTableSelection(table(id), {
          selection: left <= 0 ? wholeRest(open) : selection,
          method,
          shown: amount,
        }),
        amount,
      };
    },
    payAmount: (amount: number, method: "CASH" | "COUNTER", id = TABLE) =>
      pay.payTableAmount(table(id), amount, method),
  };
}
