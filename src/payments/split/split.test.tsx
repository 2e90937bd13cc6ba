import { cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import fc from "fast-check";
import { afterEach, describe, expect, it, vi } from "vitest";
import { round2 } from "@/core/lib/money";
import { notifStore } from "@/core/notify/notifStore";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { CashCalculatorModal } from "../cash/CashCalculatorModal";
import { type CashKey, pressCashKey, quickNotes, type Tender } from "../cash/cashTender";
import { equalPart, personSubtotal } from "./splitPayment";
import { SplitPaymentModal, type SplitPaymentModalProps } from "./SplitPaymentModal";

afterEach(cleanup);

const item = (cartId: string, price = 10, quantity = 1) => ({ cartId, name: cartId, price, quantity });

function open(props: Partial<SplitPaymentModalProps> = {}) {
  const onConfirm = vi.fn();
  const onCancel = vi.fn();
  const all = {
    cartItems: [item("Soupe"), item("Salade"), item("Tarte")],
    cartTotal: 30,
    onConfirm,
    onCancel,
    ...props,
  };
  const view = render(<SplitPaymentModal {...all} />);

  return {
    onConfirm,
    onCancel,
    rerender: (changes: Partial<SplitPaymentModalProps>) => view.rerender(<SplitPaymentModal {...all} {...changes} />),
  };
}

const tap = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));
const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } });
const isDisabled = (name: string | RegExp) => (screen.getByRole("button", { name }) as HTMLButtonElement).disabled;

describe("a bill shared by items", () => {
  it("leaves no cent behind", () => {
    const { onConfirm } = open({ cartTotal: 26.99 });
    expect(isDisabled("Valider le paiement")).toBe(true);

    for (const name of ["Soupe", "Salade", "Tarte"]) {
      tap(new RegExp(`^${name}, 0`));
      tap(/^Espèces/);
    }

    tap("Valider le paiement");
    expect(onConfirm).toHaveBeenCalledWith([
      { method: "CASH", amount: 9 },
      { method: "CASH", amount: 9 },
      { method: "CASH", amount: 8.99 },
    ]);
  });

  it("takes one person's part in several payments, and back as a whole", () => {
    open({ cartItems: [item("Menu", 20), item("Vin", 5)], cartTotal: 25 });
    tap(/^Menu/);
    type("Montant de ce paiement", "12");
    tap(/^Espèces/);
    expect(isDisabled("Par montant")).toBe(true);
    tap(/^Carte/);
    expect(screen.getByText("Paiements enregistrés (2)")).toBeTruthy();
    expect(isDisabled(/^Payé ?Menu/)).toBe(true);
    fireEvent.click(screen.getAllByRole("button", { name: "Supprimer ce paiement" })[1] as HTMLElement);
    expect(screen.queryByText(/Paiements enregistrés/)).toBeNull();
    expect(isDisabled(/^Menu/)).toBe(false);
  });

  it("asks whoever pays first for the tip, and nobody else", () => {
    const { onConfirm } = open({ cartTotal: 35, tip: 5 });

    const payFor = (name: string) => {
      tap(new RegExp(`^${name}, 0`));
      tap(/^Espèces/);
    };

    payFor("Soupe");
    payFor("Salade");
    payFor("Tarte");
    tap("Valider le paiement");
    expect(onConfirm).toHaveBeenCalledWith([15, 10, 10].map((amount) => ({ method: "CASH", amount })));
  });

  it("tells the customer's screen what the person who is paying is asked for", () => {
    const onAsked = vi.fn();
    open({ onAsked });
    const asked = () => onAsked.mock.lastCall?.[0] as unknown;
    expect(asked()).toBe(30);
    tap(/^Soupe/);
    expect(asked()).toBe(10);
    type("Montant de ce paiement", "4");
    tap(/^Espèces/);
    expect(asked()).toBe(6);
    tap(/^Carte/);
    expect(asked()).toBe(20);
    tap("Tout le reste");
    tap(/^Espèces/);
    // The card is only asked at the end.
    expect(asked()).toBe(6);
    cleanup();
    expect(asked()).toBeNull();
  });

  it("says when a person gave more than their items cost", () => {
    open();
    tap(/^Soupe/);
    tap(/^Salade/);
    type("Montant de ce paiement", "12");
    tap(/^Espèces/);
    tap("Retirer un Salade");
    expect(screen.getByRole("alert").textContent).toMatch(/^Déjà donné : 2,00/);
  });

  it("charges nobody for an item that is offered", () => {
    const items = [
      { ...item("Offert"), lineDiscount: { type: "free" as const, value: 0 } },
      item("Plat"),
      item("Dessert"),
    ];
    const share = (cartId: string) =>
      personSubtotal({
        items,
        total: 20,
        remaining: 20,
        selection: { [cartId]: 1 },
      });

    expect([share("Offert"), share("Plat")]).toEqual([0, 10]);
  });
});

it("asks the last friend for the cents that are over, though nobody knows which dishes the others paid for", () => {
  let remaining = 26;

  const asked = Array.from({ length: 6 }, () => {
    const bill = { items: [item("Bière", 5.2, 6)], total: 26, remaining, selection: { Bière: 1 } };
    const share = personSubtotal(bill);
    remaining = round2(remaining - share);
    return share;
  });

  expect(asked).toEqual([4.33, 4.33, 4.33, 4.33, 4.33, 4.35]);
});

it("asks the guests of a shared bill for its total to the cent, and nobody for another price once somebody has paid", () => {
  const dish = fc.record({ cents: fc.integer({ min: 100, max: 4000 }), quantity: fc.integer({ min: 1, max: 3 }) });

  fc.assert(
    fc.property(
      fc.array(fc.tuple(dish, dish), { minLength: 1, maxLength: 4 }),
      fc.integer({ min: 0, max: 100 }),
      (guests, percent) => {
        const items = guests.flatMap((dishes, guest) =>
          dishes.map(({ cents, quantity }, index) => item(`${guest}-${index}`, cents / 100, quantity)),
        );
        // Every second guest has a formula.
        const deals = guests.flatMap((_, guest) =>
          guest % 2 === 0
            ? {
                isRound: false,
                saving: 1,
                allocations: [0, 1].map((index) => ({ key: `${guest}-${index}`, quantity: 1, discount: 0.5 })),
              }
            : [],
        );
        const worth = items.reduce((sum, { price, quantity }) => sum + price * quantity, 0) - deals.length;
        const total = round2((worth * (100 - percent)) / 100);
        const had = (guest: number) =>
          Object.fromEntries(
            items.filter(({ cartId }) => cartId.startsWith(`${guest}-`)).map((own) => [own.cartId, own.quantity]),
          );

        let remaining = total;

        for (const guest of guests.keys()) {
          const bill = { items, deals, total, selection: had(guest) };
          const before = personSubtotal({ ...bill, remaining: total });
          const paid = [...guests.keys()].slice(0, guest).map(had);
          const asked = personSubtotal({ ...bill, remaining, paid });
          // The last one pays what rounding has left.
          expect(Math.abs(asked - before)).toBeLessThanOrEqual(
            guest === guests.length - 1 ? 0.0051 * guests.length : 0,
          );
          remaining = round2(remaining - asked);
        }

        expect(remaining).toBe(0);
      },
    ),
  );
});

describe("a split payment that is closed", () => {
  const closers: Array<[string, () => void]> = [
    ["Escape", () => fireEvent.keyDown(document.body, { key: "Escape" })],
    ["a tap beside it", () => fireEvent.click(document.querySelector("[data-dialog-layer]") as HTMLElement)],
    ["the X", () => tap("Fermer")],
    ["Annuler", () => tap("Annuler")],
  ];

  it.each(closers)("by %s is gone at once while nobody has paid", (_name, close) => {
    const { onCancel } = open();
    close();
    expect(onCancel).toHaveBeenCalledTimes(1);
  });

  it.each(closers)("by %s does not forget what guests have paid", async (name, close) => {
    const { onCancel } = open({ cartTotal: 26.99 });
    tap(/^Soupe/);
    tap(/^Espèces/);
    tap(/^Salade/);
    type("Montant de ce paiement", "4");
    tap(/^TPE externe/);
    close();
    expect(onCancel).not.toHaveBeenCalled();
    if (name === "Escape" || name === "a tap beside it") return expect(screen.queryByRole("alertdialog")).toBeNull();

    expect(screen.getByRole("alertdialog").textContent).toMatch(/13,00.€ déjà reçus/);
    tap("Continuer le paiement");
    await waitFor(() => expect(screen.queryByRole("alertdialog")).toBeNull());
    expect(screen.getByText("Paiements enregistrés (1)")).toBeTruthy();
    close();
    tap("Abandonner");
    await waitFor(() => expect(onCancel).toHaveBeenCalledTimes(1));
  });
});

describe("what one order takes", () => {
  it("is one card leg, refused before the money is collected", () => {
    open();
    tap(/^Soupe/);
    tap(/^Carte/);
    tap(/^Salade/);
    expect(isDisabled("Une seule part carte")).toBe(true);
    expect(isDisabled(/^TPE externe/)).toBe(false);
  });

  it("is meal vouchers up to the cap of each guest", () => {
    salesRulesStore.setState(({ rules }) => ({ rules: { ...rules, mealVoucherDailyCap: 25 } }));
    const { onConfirm } = open({ cartItems: [item("Menu", 30), item("Formule", 23.5)], cartTotal: 53.5 });
    tap(/^Menu/);
    expect(screen.getByRole("button", { name: /^Ticket-restaurant/ }).textContent).toMatch(/25,00/);
    tap(/^Ticket-restaurant/);
    expect(screen.getByText("Reste pour cette personne").nextSibling?.textContent).toMatch(/^5,00/);
    expect(isDisabled(/^Ticket-restaurant : max 25,00/)).toBe(true);
    tap(/^Espèces/);
    tap(/^Formule/);
    tap(/^Ticket-restaurant/);
    tap("Valider le paiement");
    expect(onConfirm).toHaveBeenCalledWith([
      { method: "MEAL_VOUCHER", amount: 25 },
      { method: "CASH", amount: 5 },
      { method: "MEAL_VOUCHER", amount: 23.5 },
    ]);
  });

  it("is never more than what remains", () => {
    open({ cartTotal: 10 });
    tap("Par montant");
    type("Montant pour la prochaine personne", "10.01");
    expect(isDisabled("Espèces")).toBe(true);
    tap(/^3 parts/);
    tap("Espèces");
    expect(screen.getByRole("button", { name: /^2 parts/ }).textContent).toMatch(/3,33/);
    tap(/^2 parts/);
    tap("Espèces");
    tap("Reste");
    expect((screen.getByLabelText("Montant pour la prochaine personne") as HTMLInputElement).value).toBe("3.34");
    tap("Espèces");
    expect(isDisabled("Valider le paiement")).toBe(false);
    expect([equalPart(0.3, 3), equalPart(26.99, 3)]).toEqual([0.1, 8.99]);
  });
});

it("charges each payment at once where the table asks for it, and records none that failed", async () => {
  const onPayNow = vi.fn().mockRejectedValueOnce(new Error("refusé")).mockResolvedValue(undefined);
  const { rerender, onConfirm } = open({
    onPayNow,
    amountRemaining: 30,
    selectionAmount: (selection) => 10 * Object.values(selection).reduce((sum, units) => sum + units, 0),
  });

  tap(/^Soupe/);
  type("Montant de ce paiement", "4");
  tap(/^Espèces/);
  expect(onPayNow).not.toHaveBeenCalled();
  tap(/^TPE externe/);
  await waitFor(() => expect(isDisabled(/^TPE externe/)).toBe(false));
  expect(screen.getByText("Reste pour cette personne").nextSibling?.textContent).toMatch(/^6,00/);
  tap(/^TPE externe/);
  await screen.findByText("2 paiement(s) encaisse(s)");
  expect(onPayNow).toHaveBeenLastCalledWith(
    [
      { method: "CASH", amount: 4 },
      { method: "COUNTER", amount: 6 },
    ],
    { Soupe: 1 },
  );
  expect(screen.queryByRole("button", { name: "Terminer" })).toBeNull();
  rerender({ onPayNow, amountRemaining: 0, cartItems: [] });
  tap("Terminer");
  expect(onConfirm).toHaveBeenCalledTimes(1);
});

describe("the cash calculator", () => {
  const keyed = (keys: string, from: Tender = null) =>
    [...keys].reduce<Tender>((tender, key) => pressCashKey(tender, key as CashKey), from);

  it("takes amounts that exist, and no others", () => {
    expect([
      keyed("20"),
      keyed("5.125"),
      keyed("99999"),
      keyed(".5"),
      keyed("1.2.3"),
      keyed("←"),
      keyed("12←"),
    ]).toEqual(["20", "5.12", "9999", ".5", "1.23", "", "1"]);
    expect([quickNotes(12.4), quickNotes(75), quickNotes(5)]).toEqual([[20, 50], [], [5, 10, 20, 50]]);
  });

  it("shows the change, and confirms once the amount covers the total", () => {
    const onConfirm = vi.fn();
    render(<CashCalculatorModal total={12.4} onConfirm={onConfirm} onCancel={vi.fn()} />);
    const dialog = within(screen.getByRole("dialog"));
    tap("1");
    expect(dialog.getByText(/^Manque : 11,40/)).toBeTruthy();
    expect(isDisabled("Valider le paiement espèces")).toBe(true);
    tap("20€");
    expect(dialog.getByText(/^Rendu : 7,60/)).toBeTruthy();
    tap("Valider le paiement espèces");
    tap("Montant exact");
    tap("Valider le paiement espèces");
    expect(onConfirm.mock.calls).toEqual([[20], [12.4]]);
  });

  it("takes what is typed after a note for all that was handed over", () => {
    render(<CashCalculatorModal total={8.8} onConfirm={vi.fn()} onCancel={vi.fn()} />);
    for (const key of ["10€", "2", "0"]) tap(key);
    screen.getByText(/^Rendu : 11,20/);
  });

  it("takes another total than the one that was told at its opening once the cashier has heard of it", () => {
    const onConfirm = vi.fn();
    const calculator = (total: number) => (
      <CashCalculatorModal total={total} onConfirm={onConfirm} onCancel={vi.fn()} />
    );
    const { rerender } = render(calculator(24));
    for (const key of ["3", "0"]) tap(key);
    rerender(calculator(21.6));
    tap("Valider le paiement espèces");
    expect(onConfirm).not.toHaveBeenCalled();
    expect(notifStore.getState().notifs[0]?.message).toMatch(/^Le total est maintenant de 21,60.€ au lieu de 24,00/);
    tap("Valider le paiement espèces");
    expect(onConfirm.mock.calls).toEqual([[30]]);
  });

  it("is typed on a keyboard as on its pad, and leaves Enter to the button that has the focus", async () => {
    const onConfirm = vi.fn();
    render(<CashCalculatorModal total={12.4} onConfirm={onConfirm} onCancel={vi.fn()} />);
    const dialog = screen.getByRole("dialog");
    expect(document.activeElement).toBe(dialog);
    const type = (...keys: string[]) =>
      keys.forEach((key) => fireEvent.keyDown(document.activeElement ?? dialog, { key }));

    type("Enter", "5", "Enter");
    expect(onConfirm).not.toHaveBeenCalled();
    type("Backspace", "2", "0");
    screen.getByRole("button", { name: "Annuler" }).focus();
    type("Enter");
    await within(dialog).findByText(/^Rendu : 7,60/);
    expect(onConfirm).not.toHaveBeenCalled();
    dialog.focus();
    type("Enter");
    expect(onConfirm.mock.calls).toEqual([[20]]);
  });
});
