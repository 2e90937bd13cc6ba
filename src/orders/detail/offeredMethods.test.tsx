import { cleanup, render, screen } from "@testing-library/react";
import type { ReactElement } from "react";
import { afterEach, expect, it } from "vitest";
import type { Order } from "@/core/orders/order";
import { MealVoucherModal } from "@/payments/collect/MealVoucherModal";
import { SplitPaymentModal } from "@/payments/split/SplitPaymentModal";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { isPaymentOffered, type PaymentMethodToggles } from "@/settings/device/tillPreferences";
import { DepositBox } from "../unpaid/DepositBox";
import { PaymentChoices } from "./PaymentChoices";

const ALL: PaymentMethodToggles = { cash: true, card: true, mealVoucher: true, creditNote: true };
afterEach(() => {
  cleanup();
  deviceSettingsStore.setState({ paymentMethods: ALL });
});

const nothing = () => undefined;
const shared = (
  <SplitPaymentModal
    cartItems={[{ cartId: "a", name: "Soupe", price: 10, quantity: 1 }]}
    cartTotal={10}
    onConfirm={nothing}
    onCancel={nothing}
  />
);
const voucher = (
  <MealVoucherModal total={50} integratedCardReady integratedCardLabel="" onConfirm={nothing} onCancel={nothing} />
);
const order = (hasDeposit = false) => (
  <PaymentChoices
    hasDeposit={hasDeposit}
    isPaying={false}
    onCash={nothing}
    onConfirm={nothing}
    onRetryCard={nothing}
    integratedCardReady
  />
);
const deposit = <DepositBox order={{ id: "a", status: "PENDING", totalAmount: 20 } as Order} />;

const CASH = /^(Espèces|Complement en especes|Encaisser$)/;
const CARD = /^(Carte|TPE externe|Complement en carte)/;
const VOUCHER = /^Ticket.restaurant/;

it.each<[string, ReactElement, RegExp[]]>([
  ["a shared bill", shared, [CASH, CARD, VOUCHER]],
  ["the rest after meal vouchers", voucher, [CASH, CARD]],
  ["an order that waits for its money", order(), [CASH, CARD, VOUCHER]],
  ["the rest after a deposit", order(true), [CASH, CARD]],
  ["a deposit", deposit, [CASH]],
])("offers nothing that is switched off for %s", (_what, element, ways) => {
  const offered = (toggles: Partial<PaymentMethodToggles>) => {
    deviceSettingsStore.setState({ paymentMethods: { ...ALL, ...toggles } });
    const { unmount } = render(element);
    const found = ways.filter((way) => screen.queryAllByRole("button", { name: way }).length > 0);
    unmount();
    return found;
  };

  expect(offered({})).toEqual(ways);
  expect(offered({ cash: false })).toEqual(ways.filter((way) => way !== CASH));
  expect(offered({ card: false })).toEqual(ways.filter((way) => way !== CARD));
  expect(offered({ mealVoucher: false })).toEqual(ways.filter((way) => way !== VOUCHER));
});

it("shares no bill where the restaurant does not, and takes money all the same", () => {
  expect([
    isPaymentOffered("MIXED", ALL, { splitBill: true }),
    isPaymentOffered("MIXED", ALL, { splitBill: false }),
    isPaymentOffered("CASH", ALL, { splitBill: false }),
  ]).toEqual([true, false, true]);
  // Vouchers alone cannot pay what is above their cap.
  deviceSettingsStore.setState({ paymentMethods: { ...ALL, cash: false, card: false } });
  render(voucher);
  expect(screen.getByRole("button", { name: CASH })).toBeTruthy();
});
