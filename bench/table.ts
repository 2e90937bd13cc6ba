/*
 * Measures taps on products at a table that already has a long bill. The party is written into the
 * local storage of a kept device, which is closed before its folder is copied for the rounds. Each
 * round opens that table and leaves the tapping and timing to measureTaps.
 */
import { wait } from "@/core/lib/wait";
import { middleOnTablet, type Figures, percentile } from "./figures";
import { measureTaps, showsFirst } from "./register";
import { inRounds, type MeasuredTill, newKeptDevice, openRegister, useRegister } from "./till";

/** A large party, most of whose dishes are in the kitchen. */
function seatParty(count: number): string {
  const key = "caisse_table_data";
  const data = JSON.parse(localStorage.getItem(key) ?? "{}") as {
    tables?: Array<{ id: string }>;
    sessions: Record<string, object>;
  };
  const tableId = data.tables?.[0]?.id ?? "default-t1";
  // The names must keep "Plat de": emptyCart in the register's bench tells these lines from the
  // tapped ones by it. Of 30 lines, 0 to 19 are sent and 20 to 29 are not.
  const items = Array.from({ length: count }, (_, index) => ({
    id: `line-${index}`,
    menuItemId: `produit-${index + 100}`,
    name: `Plat de la grande tablée ${index + 1}`,
    price: 12.5,
    quantity: 1 + (index % 3),
    paidQuantity: 0,
    ...(index < (count * 2) / 3 ? { sent: true, backendOrderId: "order" } : { sent: false }),
  }));

  // Sessions of other tables are dropped. The order's id matches the backendOrderId of the sent
  // lines.
  data.sessions = {
    [tableId]: {
      tableId,
      couverts: 20,
      items,
      openedAt: new Date().toISOString(),
      orders: [{ id: "order" }],
      payments: [],
    },
  };
  localStorage.setItem(key, JSON.stringify(data));
  return tableId;
}

export async function measureTable(till: MeasuredTill, lines: number): Promise<Figures> {
  const { folder, device } = await newKeptDevice();
  const first = await openRegister({ ...till, newDevice: async () => device });
  await useRegister(first);
  await first.goto(`${till.server.url}#/tables`);
  await first.waitForTimeout(3000);
  const tableId = await first.evaluate(seatParty, lines);
  await device.close();

  const taps = await inRounds(folder, async (browser) => {
    // Opened unslowed, because measureTaps sets the slowdown itself once its first taps are done.
    const page = await browser.open(`${till.server.url}#/tables/${tableId}`, 1);
    await showsFirst(page);
    await wait(2000);
    return measureTaps(page, till.slowdown);
  });

  return {
    [`tap on a product at a table of ${lines} lines → line and total painted, 95th percentile`]: {
      amount: percentile(middleOnTablet(taps), 0.95),
      unit: "ms",
    },
  };
}
