import type { DemoCommand } from "../../server/demo/commands";
import { playCustomers } from "../../server/demo/onlineOrders";
import { playWaiter } from "../../server/demo/waiterApp";
import type { BackEnd } from "./backEnd";

const DISHES = ["2xfrites", "curry", "saumon", "fondant", "risotto"];

/** Whoever orders without a till: on the web, at a kiosk, with a delivery service, at the waiters' app. */
export class Visitors {
  constructor(private readonly backEnd: BackEnd) {}

  private play(
    command: (args: readonly string[], till: DemoCommand) => Promise<void>,
    args: readonly string[],
  ): Promise<void> {
    return this.backEnd.whileUp(() => command(args, { url: this.backEnd.url, say: () => undefined }));
  }

  /** Gives back the mark by which the order is found: its dishes carry it. */
  async orderOnline(count: number, mark: string): Promise<string> {
    const channel = ["web", "kiosk", "delivery"][count % 3] ?? "web";
    await this.play(playCustomers, [channel, `${DISHES[count % DISHES.length]}=${mark}`, `limonade=${mark}`]);
    return mark;
  }

  /** A waiter serves a table with the app. The till takes its money. */
  async serve(table: string, mark: string, ...dishes: readonly string[]): Promise<void> {
    await this.play(playWaiter, ["order", table, ...dishes.map((dish) => `${dish}=${mark}`)]);
  }

  /** One of a dish goes back. */
  async cancel(table: string, dish: string): Promise<void> {
    await this.play(playWaiter, ["cancel", table, dish]);
  }

  /** On the whole table. */
  async discount(table: string, percent: number): Promise<void> {
    await this.play(playWaiter, ["discount", table, String(percent)]);
  }
}
