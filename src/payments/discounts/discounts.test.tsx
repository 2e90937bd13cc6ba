import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { PermissionKey } from "@/core/permissions/catalogue";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { authStore } from "@/core/session/authStore";
import { SALES_RULES_DEFAULTS } from "@/pricing/salesRules/salesRules";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { LineDiscountModal, type LineDiscountModalProps } from "./LineDiscountModal";
import { OrderDiscountModal, type OrderDiscountModalProps } from "./OrderDiscountModal";

const signInWith = (...rights: PermissionKey[]) => {
  authStore.setState({
    user: { id: "lea", email: "lea@example.com", name: "Léa", role: "CASHIER", restaurantId: "r" },
  });
  permissionsStore.setState({ mine: rights });
};

beforeEach(() => signInWith("apply_discount", "offer_item"));
afterEach(() => {
  cleanup();
  salesRulesStore.setState({ rules: { ...SALES_RULES_DEFAULTS } });
});

const onApply = vi.fn();
beforeEach(() => onApply.mockReset());
const openLine = (props: Partial<LineDiscountModalProps> = {}) =>
  render(
    <LineDiscountModal
      itemName="Burger"
      unitPrice={4.99}
      quantity={1}
      onApply={onApply}
      onClose={() => undefined}
      {...props}
    />,
  );
const openOrder = (props: Partial<OrderDiscountModalProps> = {}) =>
  render(<OrderDiscountModal total={30.3} onApply={onApply} onClose={() => undefined} {...props} />);
const press = (name: string | RegExp) => userEvent.click(screen.getByRole("button", { name }));

const type = async (text: string) => {
  const field = screen.getByLabelText("Valeur de la remise");
  await userEvent.clear(field);
  await userEvent.type(field, text);
};

const canApply = () => !screen.getByRole<HTMLButtonElement>("button", { name: "Appliquer" }).disabled;
const types = () =>
  [...screen.getByRole("group", { name: "Type de remise" }).children].map((button) => button.textContent);

it("takes a percentage up to 100 and an amount up to the unit price, comma or point", async () => {
  openLine();

  for (const [text, isValid] of [
    ["0", false],
    ["100", true],
    ["100,5", false],
    ["abc", false],
    ["12,5", true],
  ] as const) {
    await type(text);
    expect([text, canApply()]).toEqual([text, isValid]);
  }

  await press("€ par article");
  await type("5.00");
  expect(canApply()).toBe(false);
  expect(screen.getByText(/Nouveau prix : 4,99/)).toBeTruthy();
  await type("4,99");
  await press("Appliquer");
  expect(onApply).toHaveBeenCalledExactlyOnceWith({ type: "amount", value: 4.99 });
});

it("discounts some units of a line and shows what the line then costs", async () => {
  openLine({ unitPrice: 10, quantity: 3, partial: true });
  await press("50 %");
  await press("Un de moins");
  await press("Un de moins");
  expect(screen.getByText(/Nouveau prix : 5,00 € · ligne 25,00 €/)).toBeTruthy();
  await press("Appliquer");
  await press("Un de plus");
  await press("Un de plus");
  await press("Appliquer");
  expect(onApply.mock.calls).toEqual([[{ type: "percent", value: 50 }, 1], [{ type: "percent", value: 50 }]]);
});

it("shows which of two dishes of one name is discounted", async () => {
  const options = [{ id: "rare", name: "Saignant", price: 0 }];
  const { unmount } = openLine({ options, note: "sans sel" });
  expect(screen.getByText("Saignant").textContent).toBe("Saignantsans sel");
  unmount();

  const burger = { name: "Burger", quantity: 1, paidQuantity: 0, price: 9, selectedOptions: options };
  openOrder({
    items: [
      { ...burger, id: "a" },
      { ...burger, id: "b", note: "sans sel" },
    ],
    onApplyItems: vi.fn(),
  });
  await press("Certains articles");
  expect(screen.getAllByRole("checkbox").map(({ textContent }) => textContent)).toEqual([
    expect.stringMatching(/^BurgerSaignant9/),
    expect.stringMatching(/^BurgerSaignantsans sel9/),
  ]);
});

it("offers only what the member may grant", async () => {
  signInWith("apply_discount");
  const { unmount } = openLine({ current: { type: "free", value: 0 } });
  expect(types()).toEqual(["%", "€ par article"]);
  // The back end counts a line at 100 % as a free item.
  await type("100");
  expect(canApply()).toBe(false);
  await type("99");
  expect(canApply()).toBe(true);
  unmount();

  signInWith("offer_item");
  const items = [{ id: "a", name: "Café", quantity: 2, paidQuantity: 0, price: 2 }];
  const onApplyItems = vi.fn();
  openOrder({ items, onApplyItems });
  expect(types()).toEqual(["Offert"]);
  await userEvent.click(screen.getByRole("checkbox", { name: /Café/ }));
  await press("Offrir 2 article(s)");
  expect(onApplyItems).toHaveBeenCalledExactlyOnceWith([{ id: "a", quantity: 2 }], { type: "free", value: 0 });
  cleanup();

  signInWith("apply_discount", "offer_item");
  salesRulesStore.setState({ rules: { ...SALES_RULES_DEFAULTS, discountRoles: "OWNER" } });
  openLine();
  expect(screen.queryByRole("group", { name: "Type de remise" })).toBeNull();
  expect(canApply()).toBe(false);
});

it("takes an order discount equal to the total, not a cent more, and takes it away again", async () => {
  // 10.1 + 20.2 as the till adds them up.
  openOrder({ total: 10.1 + 20.2, current: { type: "percent", value: 10 } });
  await press("€");
  await type("30,31");
  expect(canApply()).toBe(false);
  await type("30,3");
  await press("Appliquer");
  await press("Retirer");
  expect(onApply.mock.calls).toEqual([[{ type: "amount", value: 30.3 }], [null]]);
  expect(screen.queryByRole("group", { name: "Portée de la remise" })).toBeNull();
});

it("discounts chosen items within the price of the cheapest", async () => {
  const onApplyItems = vi.fn();
  const items = [
    {
      id: "a",
      name: "Café",
      quantity: 3,
      paidQuantity: 1,
      price: 1,
      originalPrice: 2,
      lineDiscount: { type: "percent", value: 50 } as const,
    },
    { id: "b", name: "Burger", quantity: 1, paidQuantity: 0, price: 12 },
    { id: "c", name: "Payé", quantity: 1, paidQuantity: 1, price: 12 },
  ];

  openOrder({ items, onApplyItems });
  await press("Certains articles");
  expect(screen.getAllByRole("checkbox")).toHaveLength(2);
  await userEvent.click(screen.getByRole("checkbox", { name: /Burger/ }));
  await press("€ par article");
  await type("3");
  expect(screen.queryByRole("button", { name: "Retirer" })).toBeNull();
  await userEvent.click(screen.getByRole("checkbox", { name: /Café/ }));
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Remiser 3 article(s)" }).disabled).toBe(true);
  await type("2");
  await press("Moins");
  await press("Remiser 2 article(s)");
  await press("Retirer");
  const selection = [
    { id: "a", quantity: 1 },
    { id: "b", quantity: 1 },
  ];

  expect(onApplyItems.mock.calls).toEqual([
    [selection, { type: "amount", value: 2 }],
    [selection, null],
  ]);
});
