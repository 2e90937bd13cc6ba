import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { getClient } from "@/core/http/client";
import { notifStore } from "@/core/notify/notifStore";
import { refundOrder } from "@/core/orders/service/orderService";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { trainingModeStore } from "@/core/training/trainingMode";
import type { CustomerRef } from "@/customers/records";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { demoClient } from "../../../server/testing/demoClient";
import { createCreditNote, givenBackUnseen } from "../credits/creditNotes";
import { createDeposit, getDeposits, refundDeposit } from "../credits/deposits";
import { CreditNoteModal } from "./CreditNoteModal";
import { CustomerModal } from "./CustomerModal";
import { LoyaltyPointsPicker } from "./LoyaltyPointsPicker";

let backEnd: BackEnd;
let searches: string[] = [];

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
});
afterAll(() => backEnd.dispose());

const signIn = async (memberId: string) => {
  const member = COMPTOIR.members.find(({ id }) => id === memberId);
  const { token, user } = await loginWithPassword("", member?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
};

beforeEach(async () => {
  await signIn("claire");
  notifStore.setState({ notifs: [] });
  searches = [];

  backEnd.faults.dropAnswer = ({ url }) => {
    if (url.includes("search=")) searches.push(url);
    return false;
  };
});
afterEach(cleanup);

const toasts = () => notifStore.getState().notifs.map(({ message, type }) => [type, message]);
const button = (name: string | RegExp) => screen.findByRole<HTMLButtonElement>("button", { name });

const sell = async (productId: string) => {
  const call = demoClient(backEnd);
  const { order } = (
    await call("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId, quantity: 1 }],
      customerName: "Mme Aubry",
    })
  ).body;

  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CARD" });
  return order;
};

describe("the customer of an order", () => {
  function openDialog() {
    const chosen: Array<CustomerRef | null> = [];
    const onClose = vi.fn();
    const view = render(
      <CustomerModal customer={null} onChange={(customer) => chosen.push(customer)} onClose={onClose} />,
    );

    return { chosen, onClose, ...view };
  }

  it("is found by phone with one search for what was typed", async () => {
    const { chosen, onClose } = openDialog();
    await userEvent.type(await screen.findByPlaceholderText("Nom ou telephone..."), "06 39 98 03");
    await userEvent.click(await button(/Paul Marchand/));
    expect(chosen).toEqual([
      { id: "paul-marchand", name: "Paul Marchand", phone: "06 39 98 03 78", customerGroupId: "voisins" },
    ]);
    expect([onClose.mock.calls.length, searches.length]).toEqual([1, 1]);
  });

  it("is created when nobody matches, once whatever the server had against the first try", async () => {
    const { chosen } = openDialog();
    await userEvent.type(await screen.findByPlaceholderText("Nom ou telephone..."), "Zoé Lemoine{Enter}");
    await userEvent.click(await button('Creer "Zoé Lemoine"'));
    const phone = await screen.findByPlaceholderText("Telephone");
    await userEvent.type(phone, "12345");
    await userEvent.click(await button("Creer le client"));
    expect(screen.getByRole("alert").textContent).toBe("Numero de telephone invalide");
    await userEvent.clear(phone);
    await userEvent.type(phone, "0639980378");
    await userEvent.click(await button("Creer le client"));
    const twin = "Un client avec ce telephone ou cet email existe deja";
    expect((await screen.findByText(twin)).textContent).toBe(twin);
    expect(toasts()).toEqual([["error", twin]]);
    await userEvent.clear(phone);
    await userEvent.type(phone, "0639980777");
    await userEvent.dblClick(await button("Creer le client"));
    await waitFor(() =>
      expect(chosen).toEqual([expect.objectContaining({ name: "Zoé Lemoine", phone: "0639980777" })]),
    );
    expect(
      kinds(backEnd.context.store)
        .customers.list(COMPTOIR.id)
        .filter(({ name }) => name === "Zoé Lemoine"),
    ).toHaveLength(1);
  });

  it("is created under the number that was looked for", async () => {
    const { chosen } = openDialog();
    await userEvent.type(await screen.findByPlaceholderText("Nom ou telephone..."), "06 39 98 07 78{Enter}");
    await userEvent.click(await button('Creer "06 39 98 07 78"'));
    await userEvent.type(screen.getByPlaceholderText("Nom *"), "Ines");
    await userEvent.click(await button("Creer le client"));
    await waitFor(() => expect(chosen).toEqual([expect.objectContaining({ name: "Ines", phone: "06 39 98 07 78" })]));
  });

  it("is not offered to be created anew because the search failed", async () => {
    backEnd.faults.dropAnswer = ({ url }) => url.includes("search=");
    openDialog();
    const field = await screen.findByPlaceholderText("Nom ou telephone...");
    await userEvent.type(field, "Paul{Enter}");
    expect((await screen.findByRole("alert")).textContent).toBe("Recherche client indisponible");
    expect(screen.queryByRole("button", { name: /^Creer/ })).toBeNull();
    backEnd.faults.dropAnswer = () => false;
    await userEvent.type(field, "{Enter}");
    await button(/Paul Marchand/);
  });

  it("is found without another key once the server is back", async () => {
    const { markServerReachable, markServerUnreachable } = ConnectionStore.getState();
    backEnd.faults.dropAnswer = ({ url }) => url.includes("search=") || url === "/health";
    openDialog();
    await userEvent.type(await screen.findByPlaceholderText("Nom ou telephone..."), "Paul");
    await screen.findByRole("alert");
    act(markServerUnreachable);
    backEnd.faults.dropAnswer = () => false;
    act(markServerReachable);
    await button(/Paul Marchand/);
    expect(screen.queryByRole("alert")).toBeNull();
  });

  it("is not put on whatever order comes next when the dialog was closed meanwhile", async () => {
    const { chosen, unmount } = openDialog();
    await userEvent.click(await button("Nouveau client"));
    await userEvent.type(screen.getByPlaceholderText("Nom *"), "Trop tard");
    fireEvent.click(await button("Creer le client"));
    unmount();
    await waitFor(() => expect(toasts()).toEqual([["success", "Client Trop tard cree"]]));
    expect(chosen).toEqual([]);
  });
});

describe("a credit note", () => {
  it("is issued for a paid order and pays what is left of it", async () => {
    const order = await sell("entrecote");
    const onApply = vi.fn(() => true);
    const onClose = vi.fn();
    render(<CreditNoteModal onApply={onApply} onClose={onClose} />);
    await userEvent.click(await button("Creer un avoir"));
    await userEvent.type(screen.getByPlaceholderText("N° commande, client..."), "aubry{Enter}");
    await userEvent.click(await button(new RegExp(`#${order.displayOrderNumber}`)));
    const amount = screen.getByLabelText("Montant");
    expect((amount as HTMLInputElement).value).toBe("26.50");
    await userEvent.type(screen.getByPlaceholderText("Motif de l avoir"), "Attente");
    fireEvent.change(amount, { target: { value: "0" } });
    await userEvent.click(await button("Creer l avoir"));
    expect(screen.getByRole("alert").textContent).toBe("Erreur lors de la creation de l avoir");
    fireEvent.change(amount, { target: { value: "12,50" } });
    const { creditNotes } = kinds(backEnd.context.store);
    trainingModeStore.setState({ isTraining: true });
    await userEvent.click(await button("Creer l avoir"));
    expect(creditNotes.list(COMPTOIR.id)).toEqual([]);
    trainingModeStore.setState({ isTraining: false });
    await userEvent.click(await button("Creer l avoir"));
    await screen.findByText("Avoir cree");
    const [note] = creditNotes.list(COMPTOIR.id);
    expect(note).toMatchObject({ amount: 12.5, reason: "Attente" });

    creditNotes.patch(COMPTOIR.id, note?.id ?? "", { remainingAmount: 4.2 });
    await userEvent.click(await button("Utiliser un code"));
    await userEvent.type(screen.getByPlaceholderText("Code avoir (AV-XXXXXX)"), `${note?.code.toLowerCase()}{Enter}`);
    await userEvent.click(await button("Utiliser l'avoir"));
    expect(onApply.mock.calls).toEqual([[4.2, note?.code]]);
    await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  });

  it("is not said to have no order because the orders could not be searched", async () => {
    render(<CreditNoteModal onApply={() => true} onClose={() => undefined} />);
    await userEvent.click(await button("Creer un avoir"));
    const search = screen.getByPlaceholderText("N° commande, client...");
    await userEvent.type(search, "personne de ce nom{Enter}");
    expect((await screen.findByRole("alert")).textContent).toBe("Aucune commande payee trouvee");
    vi.spyOn(getClient(), "get").mockRejectedValueOnce(
      Object.assign(new Error("Forbidden"), { response: { status: 403, data: {} } }),
    );
    await userEvent.type(search, "{Enter}");
    await waitFor(() =>
      expect(screen.getByRole("alert").textContent).toBe("Vous n'avez pas accès à ces informations."),
    );
  });

  it("that cannot be used says why, and a refusal of the till keeps the dialog", async () => {
    const onClose = vi.fn();
    render(<CreditNoteModal onApply={() => Promise.reject(new Error("no cart"))} onClose={onClose} />);
    const code = screen.getByPlaceholderText<HTMLInputElement>("Code avoir (AV-XXXXXX)");
    await userEvent.type(code, "av-123456789{Enter}");
    expect(code.value).toBe("AV-1234567");
    expect((await screen.findByRole("alert")).textContent).toBe("Avoir introuvable");
    const note = await createCreditNote({ orderId: (await sell("the")).id, amount: 1, reason: "Froid" });
    fireEvent.change(code, { target: { value: note.code } });
    await userEvent.click(await button("Verifier le code"));
    await userEvent.click(await button("Utiliser l'avoir"));
    expect((await screen.findByRole("alert")).textContent).toBe("Erreur lors de l application de l avoir");
    expect(onClose).not.toHaveBeenCalled();
  });

  it("whose answer was lost is shown when it is made again in other words, and a second guest may still have one", async () => {
    backEnd.knowAdditions();
    const order = await sell("entrecote");
    const notes = () =>
      kinds(backEnd.context.store)
        .creditNotes.list(COMPTOIR.id)
        .filter(({ orderId }) => orderId === order.id);

    render(<CreditNoteModal onApply={() => true} onClose={() => undefined} />);
    await userEvent.click(await button("Creer un avoir"));

    const issue = async (amount: string, reason: string) => {
      const search = screen.getByPlaceholderText("N° commande, client...");
      await userEvent.clear(search);
      await userEvent.type(search, `${order.displayOrderNumber}{Enter}`);
      await userEvent.click(await button(new RegExp(`#${order.displayOrderNumber}`)));
      fireEvent.change(screen.getByLabelText("Montant"), { target: { value: amount } });
      await userEvent.type(screen.getByPlaceholderText("Motif de l avoir"), reason);
      await userEvent.click(await button("Creer l avoir"));
    };

    backEnd.faults.dropAnswer = ({ method, url }) => method === "POST" && url.includes("credit-notes");
    await issue("10", "Trop cuit");
    expect((await screen.findByRole("alert")).textContent).toBe("Erreur lors de la creation de l avoir");
    backEnd.faults.dropAnswer = () => false;

    await issue("10", "Plat trop cuit");
    const [first] = notes();
    expect((await screen.findByRole("alertdialog")).textContent).toMatch(
      new RegExp(`${first?.code} · 10,00.€ · Trop cuit`),
    );
    await userEvent.click(await button(`Garder ${first?.code}`));
    expect((await screen.findByText("Avoir cree")).parentElement?.textContent).toContain(first?.code);
    expect(notes()).toHaveLength(1);

    await issue("5", "Voisin");
    await userEvent.click(await button("Créer un autre avoir"));
    await waitFor(() => expect(notes().map(({ amount }) => amount)).toEqual([10, 5]));
    // Everything is known now.
    await issue("1", "Café");
    await waitFor(() => expect(notes()).toHaveLength(3));
  });

  it("has its code for the customer although the first answer was lost", async () => {
    const order = await sell("entrecote");
    let lost = 0;
    backEnd.faults.dropAnswer = ({ method, url }) => method === "POST" && url.includes("credit-notes") && ++lost === 1;
    const { code } = await createCreditNote({ orderId: order.id, amount: 26.5, reason: "Froid" });
    backEnd.faults.dropAnswer = () => false;
    expect(
      kinds(backEnd.context.store)
        .creditNotes.list(COMPTOIR.id)
        .filter(({ orderId }) => orderId === order.id),
    ).toMatchObject([{ code }]);
  });

  it("is not given on top of money whose answer was lost, unless somebody says so", async () => {
    backEnd.knowAdditions();
    const order = await sell("entrecote");
    const itemId = order.items[0].id;
    backEnd.faults.dropAnswer = ({ method, url }) => method === "POST" && url.endsWith("/refund");
    await expect(refundOrder(order.id, "Froid", [itemId])).rejects.toThrow();
    backEnd.faults.dropAnswer = () => false;
    expect(await givenBackUnseen({ orderId: order.id, amount: 5, reason: "Froid" })).toEqual({
      notes: [],
      refunded: 26.5,
    });
    const other = await sell("the");
    expect(await givenBackUnseen({ orderId: other.id, amount: 1, reason: "Froid" })).toBeNull();
  });

  it("shows a member only what they may do", async () => {
    await signIn("lea");
    render(<CreditNoteModal onApply={() => true} onClose={() => undefined} />);
    expect(within(screen.getByRole("dialog")).queryByRole("button", { name: "Creer un avoir" })).toBeNull();
    expect(screen.getByPlaceholderText("Code avoir (AV-XXXXXX)")).toBeTruthy();
  });
});

it("moves money once when an answer is lost and the person tries again, an hour later too", async () => {
  backEnd.knowAdditions();
  const paid = await sell("entrecote");
  const due = (
    await demoClient(backEnd)("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "bavette", quantity: 1 }],
    })
  ).body.order;

  const twice = async <T,>(write: () => Promise<T>): Promise<T> => {
    backEnd.faults.dropAnswer = ({ method }) => method === "POST";
    await expect(write()).rejects.toThrow();
    backEnd.faults.dropAnswer = () => false;
    const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 3_600_000);
    return write().finally(() => clock.mockRestore());
  };

  const note = await twice(() => createCreditNote({ orderId: paid.id, amount: 20, reason: "Plat renvoyé" }));
  expect(
    kinds(backEnd.context.store)
      .creditNotes.list(COMPTOIR.id)
      .filter(({ orderId }) => orderId === paid.id),
  ).toEqual([expect.objectContaining({ code: note.code })]);
  expect(await twice(() => createDeposit(due.id, 5))).toBe(5);
  expect(await getDeposits([due.id, "inconnue"])).toEqual({ [due.id]: 5 });
  // Booked, and its answer lost: once the balance has told, as much again is another deposit.
  backEnd.faults.dropAnswer = ({ method }) => method === "POST";
  await expect(createDeposit(due.id, 1, [], 5)).rejects.toThrow();
  backEnd.faults.dropAnswer = () => false;
  expect(await getDeposits([due.id])).toEqual({ [due.id]: 6 });
  expect(await createDeposit(due.id, 1, [], 6)).toBe(7);
  expect(await twice(() => refundDeposit(due.id, 7))).toBe(7);
  expect([await getDeposits([due.id]), await getDeposits([])]).toEqual([{}, {}]);
});

it("lets as many points be used as the cart takes", async () => {
  const onUse = vi.fn();
  const picker = (usablePoints: number) => (
    <LoyaltyPointsPicker balance={300} usablePoints={usablePoints} eurosPer100={5} onUse={onUse} />
  );
  const { rerender } = render(picker(250));
  const field = screen.getByLabelText<HTMLInputElement>("Points à utiliser");

  const use = async () => {
    await userEvent.click(await button("Utiliser"));
    return onUse.mock.lastCall?.[0];
  };

  expect([await use(), screen.getByRole("status").textContent]).toEqual([250, "= 12,50€"]);
  await userEvent.clear(field);
  await userEvent.type(field, "o20");
  expect(await use()).toBe(20);

  for (const [typed, points] of [
    ["0", 1],
    ["12.7", 12],
    ["400", 250],
    ["1o", 1],
    ["x", 1],
    ["", 250],
  ] as const) {
    fireEvent.change(field, { target: { value: typed } });
    expect(await use()).toBe(points);
  }

  rerender(picker(280));
  expect(await use()).toBe(280);
  await userEvent.click(await button("Moins de points"));
  expect(await use()).toBe(279);
  rerender(picker(100));
  expect(await use()).toBe(100);
  rerender(picker(0));
  expect(document.body.textContent).toContain("300 points disponibles · ajoutez des articles pour les utiliser");
});
