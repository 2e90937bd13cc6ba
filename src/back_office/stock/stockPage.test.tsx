/*
 * Drives the stock page through its DOM against a real back end, then checks both what the screen
 * shows and what the back end's records hold. A test mostly writes a known stock straight into the
 * records, opens the page at an address that picks section and sub-tab, and clicks or types by
 * accessible label. Back end, records, session and `localStorage` are shared by the tests in their
 * order, so what one leaves there lasts into the next unless it is set again. Between tests the
 * rendered tree and the toasts are cleared, nothing else.
 */
import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it, onTestFinished } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { getClient } from "@/core/http/client";
import { notifStore } from "@/core/notify/notifStore";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { scannedKeys } from "@/core/testing/scannedKeys";
import { keepScansOut } from "@/ui/keyboard";
import { UnsavedChangesDialog } from "@/ui/unsaved";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds, type StockState } from "../../../server/model";
import { StockPage } from "./StockPage";

let backEnd: BackEnd;
const R = COMPTOIR.id;
/**
 * A function, not a constant: `backEnd` is assigned in `beforeAll`, long after this line has run.
 */
const records = () => kinds(backEnd.context.store);
const stockOf = (id: string) => records().products.get(R, id).stock;
/**
 * Builds a stock from defaults, so fields left out become uncounted, available and without an end.
 * `setStock("cola", { quantity: 60 })` therefore also puts cola back on sale if an earlier test
 * had stopped it.
 */
const setStock = (id: string, stock: Partial<StockState>) =>
  void records().products.patch(R, id, {
    stock: { quantity: null, isAvailable: true, temporaryUnavailableUntil: null, ...stock },
  });

/**
 * The dialog about unsaved entries is mounted beside the page, since the tests that leave a
 * half-filled panel have to answer it.
 */
const open = (address: string) =>
  render(
    <MemoryRouter initialEntries={[address]}>
      <StockPage />
      <UnsavedChangesDialog />
    </MemoryRouter>,
  );
const button = (name: string | RegExp) => screen.findByRole("button", { name });
/**
 * Waits until the button is there and fails if several bear the name. Where a list repeats a
 * button, a test has to narrow the list first or pick one itself.
 */
const press = async (name: string | RegExp) => void fireEvent.click(await button(name));
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);

beforeAll(async () => {
  // Rows of a long list exist only where there is room for them.
  Object.defineProperties(HTMLElement.prototype, {
    clientHeight: { configurable: true, value: 900 },
    clientWidth: { configurable: true, value: 900 },
  });
  // The order counts: the login needs a running back end, and the token has to be in `authStore`
  // before a page is rendered and makes its first request.
  backEnd = await openPageOnBackEnd();
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
});
// Toasts live in a store outside React, so unmounting does not drop them. Without the reset, a
// test that compares the whole list of toasts would also see those of the test before.
afterEach(() => {
  cleanup();
  notifStore.setState({ notifs: [] });
});
afterAll(() => backEnd.dispose());

/** How many have come: suggested, and booked once it is confirmed. */
async function receive(suggested: string, received = suggested) {
  const field = await screen.findByLabelText("Quantité reçue");
  // The suggestion is checked before it is overwritten. Called with one argument, the helper sets
  // the value that is already there and so confirms the suggestion as it stands.
  expect(field).toHaveProperty("value", suggested);
  fireEvent.change(field, { target: { value: received } });
  await press("Valider");
}

it("asks how many have come, puts what was off sale back on, and counts one alert less", async () => {
  // The end lies far ahead, so it cannot pass by itself during the run: if it is gone afterwards,
  // the delivery has cleared it.
  setStock("risotto", { quantity: 0, isAvailable: false, temporaryUnavailableUntil: "2999-01-01T00:00:00.000Z" });
  setStock("fondant", { quantity: 2, lowStockThreshold: 6, autoReorder: true });
  open("/stock?section=alerts");
  const card = async (name: RegExp) => within((await screen.findByText(name)).closest("li") as HTMLElement);
  // Reads the number on the tab by dropping whatever is not a digit. A tab that shows no number
  // gives 0, because `Number("")` is 0.
  const badge = () => Number(screen.getByRole("tab", { name: /^Alertes/ }).textContent?.replace(/\D/g, ""));
  fireEvent.click((await card(/^Risotto/)).getByRole("button", { name: "Réapprovisionner" }));
  // Taken while the quantity is still being asked for, before the delivery is booked and the
  // number falls.
  const before = badge();
  await receive("10");
  await waitFor(() =>
    expect(stockOf("risotto")).toMatchObject({ quantity: 10, isAvailable: true, temporaryUnavailableUntil: null }),
  );
  // Exactly one less: fondant, with 2 left and a threshold of 6, is still an open alert.
  await waitFor(() => expect(badge()).toBe(before - 1));

  // Three were delivered since the list was read.
  setStock("fondant", { quantity: 5, lowStockThreshold: 6, autoReorder: true });
  // The button still carries the amount worked out from the old count, 6 - 2 = 4, while the
  // records already hold 5.
  await press("Commander +4");
  await screen.findByLabelText("Quantité reçue");
  // Giving up the question must book nothing, so the count stays at the 5 set above.
  await press("Annuler");
  expect(stockOf("fondant")?.quantity).toBe(5);
  await press("Commander +4");
  // The question suggests 1 although the button says +4: the amount is worked out again from the
  // current count, 6 - 5 = 1.
  await receive("1");
  await waitFor(() => expect(toasts().some((text) => text.endsWith("(+1)"))).toBe(true));
  // 5 + 1 = 6. Had the +4 of the button been booked, this would be 9.
  expect(stockOf("fondant")?.quantity).toBe(6);
  // And somebody else has restocked it: nothing is written over that.
  setStock("fondant", { quantity: 40, lowStockThreshold: 6, autoReorder: true });
  // Several alerts bear this button, so the last one is picked by hand; `press` would fail on more
  // than one match.
  fireEvent.click((await screen.findAllByRole("button", { name: "Réapprovisionner" })).at(-1) as HTMLElement);
  await waitFor(() => expect(toasts().some((text) => text.includes("déjà"))).toBe(true));
  // The count set meanwhile stays at 40, and the toast tells the user why nothing was booked.
  expect(stockOf("fondant")?.quantity).toBe(40);
});

it("receives an option that runs low", async () => {
  records().optionCatalog.patch(R, "bacon", { stock: 2, lowStockThreshold: 5 });
  open("/stock?section=alerts&sub=items");
  await screen.findByText("Bacon");
  // Narrows the list to bacon, so that a single restock button is left for `press` to find.
  fireEvent.change(screen.getByPlaceholderText("Rechercher une alerte..."), { target: { value: "bacon" } });
  await press("Réapprovisionner");
  await receive("8", "24");
  // What was received is added to what is there, 2 + 24 = 26. The suggestion of 8 has no part in
  // it once another number is typed.
  await waitFor(() => expect(records().optionCatalog.get(R, "bacon").stock).toBe(26));
});

it("keeps the count of what is taken off sale and put back, one by one and many at a time", async () => {
  // One product with plenty and one with none: the first has a count to keep through every change,
  // the second has nothing to come back with.
  setStock("cola", { quantity: 60 });
  setStock("fondant", { quantity: 0 });
  open("/stock?sub=articles");
  fireEvent.change(await screen.findByLabelText("Rechercher un produit ou un composant"), {
    target: { value: "cola" },
  });
  await press(/^Cola/);
  await press("Mettre en rupture");
  // Off sale is not the same as empty: the product becomes unavailable, and its 60 are still there
  // when it is put back.
  await waitFor(() => expect(stockOf("cola")).toMatchObject({ quantity: 60, isAvailable: false }));
  await press("Remettre en stock");
  await waitFor(() => expect(stockOf("cola")).toMatchObject({ quantity: 60, isAvailable: true }));
  await press("Fermer");

  // The search still hides everything but cola; it is emptied so that fondant can be ticked as
  // well.
  fireEvent.change(screen.getByLabelText("Rechercher un produit ou un composant"), { target: { value: "" } });

  const select = async () => {
    for (const name of [/Selectionner Cola/, /Selectionner Fondant/])
      fireEvent.click(await screen.findByRole("checkbox", { name }));
  };

  // Rows are rendered only where there is room. Sorting by quantity brings the counted products
  // ahead of the uncounted ones, which puts both checkboxes within reach.
  await press("Trier par quantite");
  await select();
  await press("Mettre en rupture");
  await waitFor(() => expect(stockOf("cola")).toMatchObject({ quantity: 60, isAvailable: false }));
  // Waits until the old selection has been dropped. Clicking a checkbox toggles it, so ticking
  // again too early would untick the same two products.
  await waitFor(() => expect(screen.queryByText(/produits? sélectionné/)).toBeNull());
  // The name is matched whole, so this presses the filter and not "Mettre en rupture". Both
  // products pass the filter: cola was taken off sale with 60 left, fondant has 0.
  await press("Rupture");
  await select();
  await press("Remettre en stock");
  await waitFor(() => expect(stockOf("cola")).toMatchObject({ quantity: 60, isAvailable: true }));
  // Cola returns with its own 60, whereas fondant had 0 and returns with 10; left at 0 it would
  // still count as out of stock.
  await waitFor(() => expect(stockOf("fondant")).toMatchObject({ quantity: 10, isAvailable: true }));
});

it("shows in a product's history what others did, also when the count is as it was", async () => {
  setStock("frites", { quantity: 7 });
  open("/stock?sub=articles");
  fireEvent.change(await screen.findByLabelText("Rechercher un produit ou un composant"), {
    target: { value: "frites" },
  });
  await press(/^Frites/);
  await screen.findByText("Mouvements & historique");
  // One in and one out bring the 7 back to 7. A history that was read again only when the quantity
  // differs would miss both movements. They are posted through the client, past the page, as
  // another person's would be.
  for (const type of ["IN", "OUT"])
    await getClient().post("/api/admin/stock/frites/movements", { type, quantity: 1, reason: `Sans bruit ${type}` });
  // Raised by hand, since the posts above did not go through the page. `act` lets React apply what
  // the store's change sets off before the lookups begin.
  act(() => ConnectionStore.getState().bumpMenuRefresh());
  await screen.findByTitle("Sans bruit IN");
  await screen.findByTitle("Sans bruit OUT");
});

it("shows the dishes to who only counts them, at a server that keeps the options from them", async () => {
  // Keeps the whole state of the owner's session, to be put back once the test is over.
  const owner = authStore.getState();
  const id = backEnd.addMember(R, "stock@comptoir.test", "CASHIER");
  const { accounts } = backEnd.context.sessions;
  // The member may manage the stock but not the menu, so this session can read the dishes while
  // the shared options are withheld from it.
  accounts.patch(R, id, { overrides: { granted: ["manage_stock"], revoked: ["manage_menu"] } });
  const { token, user } = await loginWithPassword("", "stock@comptoir.test", PASSWORD);
  owner.setAuth(token, user, "");
  // Registered as soon as the session is switched, so the owner comes back even when a later line
  // fails; the following tests rely on that session.
  onTestFinished(() => authStore.setState(owner));
  // An option catalogue cached by an earlier test, under the owner, would hide that this member
  // gets none.
  localStorage.removeItem("caisse_admin_option_catalog_cache");
  open("/stock?section=alerts");
  await screen.findByText(/^Cocktail sans alcool/);
});

it("says that the stock could not be read, and never that all is well", async () => {
  // Drops whatever earlier tests have cached, so that the page has nothing to show in place of the
  // answer it cannot get.
  localStorage.clear();
  await backEnd.stop();
  open("/stock?section=alerts");
  // Waiting for the retry button first gives the next check its meaning: the reading has failed by
  // then, it is not merely still under way.
  await button("Reessayer");
  expect(screen.queryByText("Aucune alerte")).toBeNull();
  // The retry needs a server that answers, and so do the tests that follow.
  await backEnd.restart();
  await press("Reessayer");
  await screen.findByText(/^Cocktail sans alcool/);
});

it("lists a delivery as soon as it is entered over the movements: who misses it enters it again", async () => {
  setStock("frites", { quantity: 4 });
  open("/stock?section=movements");
  await press("Entrée de stock");
  const dialog = within(await screen.findByRole("dialog"));
  // The options arrive after the dialog does. Setting a select to a value that has no option yet
  // would choose nothing.
  await dialog.findByRole("option", { name: /^Frites/ });
  fireEvent.change(dialog.getByLabelText("Produit suivi en quantité"), { target: { value: "frites" } });
  fireEvent.change(dialog.getByLabelText("Quantité reçue"), { target: { value: "24" } });
  fireEvent.change(dialog.getByLabelText("Motif"), { target: { value: "Livraison du lundi" } });
  fireEvent.click(dialog.getByRole("button", { name: "Enregistrer l’entrée" }));
  // The new row has to appear in the table by itself; the page is neither opened again nor told to
  // refresh.
  await screen.findByRole("cell", { name: "Livraison du lundi" });
});

it.each([
  ["Entrée de stock", "Quantité reçue"],
  ["Mouvement detaille (livraison, casse, inventaire)", "Quantite"],
])("asks for what was typed into %s when a touch lands beside it, and books it once", async (opener, field) => {
  setStock("frites", { quantity: 4 });
  open("/stock");

  // The detailed movement is opened from a product's panel, so the product is looked up first. The
  // delivery opens from the page itself.
  if (field === "Quantite") {
    const search = screen.getByLabelText("Rechercher un produit ou un composant");
    fireEvent.change(search, { target: { value: "frites" } });
    await press(/^Frites/);
  }

  await press(opener);
  const dialog = await screen.findByRole("dialog");
  // `null` when the dialog already knows its product. The delivery opened from the page has to be
  // told which one.
  const choice = within(dialog).queryByLabelText("Produit suivi en quantité");

  if (choice) {
    await within(dialog).findByRole("option", { name: /^Frites/ });
    fireEvent.change(choice, { target: { value: "frites" } });
  }

  fireEvent.change(within(dialog).getByLabelText(field), { target: { value: "24" } });
  // Asks the dialog to close while 24 is typed but not saved, which is what brings up the question
  // answered next.
  fireEvent.keyDown(dialog, { key: "Escape" });
  await press("Enregistrer et continuer");
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  // 4 + 24 = 28. Booking the delivery twice would give 52.
  expect(stockOf("frites")?.quantity).toBe(28);
});

it("asks before the cross drops a delivery that was counted", async () => {
  open("/stock");
  await press("Entrée de stock");
  fireEvent.change(await screen.findByLabelText("Quantité reçue"), { target: { value: "24" } });
  await press("Fermer");
  // Cancelling the question, not the delivery: the dialog stays open and still holds the 24.
  await press("Annuler");
  expect(screen.getByLabelText("Quantité reçue")).toHaveProperty("value", "24");
});

it("takes off sale what one tap chose and nobody confirmed, when the panel is left for another product", async () => {
  setStock("frites", { quantity: 4 });
  open("/stock");
  const search = screen.getByLabelText("Rechercher un produit ou un composant");
  fireEvent.change(search, { target: { value: "frites" } });
  await press(/^Frites/);
  await press("Rupture programmee");
  await press("Fermer");
  // Opening the choice of durations changes nothing yet, so closing the panel must not ask
  // anything.
  expect(screen.queryByRole("alertdialog")).toBeNull();
  await press(/^Frites/);
  await press("Rupture programmee");
  // A single tap picks the duration without confirming it. From here on there is something to
  // lose, and closing has to ask.
  await press("2h");
  await press("Fermer");
  await press("Enregistrer et continuer");
  // The stock is checked only after the panel has closed, by which time the save has gone through.
  await waitFor(() => expect(screen.queryByRole("button", { name: "Fermer" })).toBeNull());
  expect(stockOf("frites")).toMatchObject({
    isAvailable: false,
    temporaryUnavailableReason: "Rupture temporaire (2h)",
  });
});

it("opens the article whose barcode is scanned, though the search and the filter hide it", async () => {
  open("/stock?sub=articles");
  // Cola is on sale here, so this filter hides it; the search for "introuvable" hides it a second
  // time.
  await press("Rupture");
  const search = screen.getByLabelText("Rechercher un produit ou un composant");

  const scan = async (code: string) => {
    fireEvent.change(search, { target: { value: "introuvable" } });
    await screen.findByText("Aucun produit trouve");

    // Whoever has just searched still stands in the search.
    for (const event of scannedKeys(code)) {
      act(() => void search.dispatchEvent(event));
      // A key event sent by a script enters no text, so the character is appended by hand, as a
      // browser would do for a focused field. Enter adds none.
      if (event.key !== "Enter")
        fireEvent.change(search, { target: { value: `${(search as HTMLInputElement).value}${event.key}` } });
    }
  };

  // Stays in force for both scans and is lifted by the returned function once the panel is open.
  const stop = keepScansOut();
  await scan("4006381333931");
  await waitFor(() => expect(toasts()).toEqual(["Code-barres inconnu : 4006381333931"]));
  // During the scan the field had grown by the thirteen digits; they have to be gone again, with
  // the user's own search left as it was.
  expect(search).toHaveProperty("value", "introuvable");
  await scan("3760000000031");
  const panel = within(await screen.findByRole("complementary", { name: /^Cola/ }));
  stop();

  const before = stockOf("cola")?.quantity ?? 0;
  // Three clicks without waiting for an answer in between: +1 +1 -1 makes one more than before,
  // and the panel has to show it at once.
  for (const step of ["+1", "+1", "-1"]) fireEvent.click(panel.getByRole("button", { name: step }));
  // The count follows the finger.
  expect(panel.getByTitle("Cliquer pour editer").textContent).toBe(String(before + 1));
  // The whole list is compared, so this fails if clicks are merged into one movement, lost, or
  // booked in another order.
  await waitFor(() =>
    expect(
      records()
        .stockMovements.list(R, { state: "cola" })
        .map(({ type }) => type),
    ).toEqual(["IN", "IN", "OUT"]),
  );
  expect(stockOf("cola")?.quantity).toBe(before + 1);

  fireEvent.click(panel.getByTitle("Cliquer pour editer"));
  const field = panel.getByLabelText("Quantite");
  // Half a piece cannot be counted: leaving the field drops "2,5" and the former count is shown
  // again.
  fireEvent.change(field, { target: { value: "2,5" } });
  fireEvent.blur(field);
  expect((await panel.findByTitle("Cliquer pour editer")).textContent).toBe(String(before + 1));
  fireEvent.click(panel.getByTitle("Cliquer pour editer"));
  fireEvent.change(panel.getByLabelText("Quantite"), { target: { value: "15" } });
  // Leaving the field is what saves. The 15 replaces the count, it is not added to it.
  fireEvent.blur(panel.getByLabelText("Quantite"));
  await waitFor(() => expect(stockOf("cola")?.quantity).toBe(15));
  await waitFor(() => expect(toasts()).toContain("Stock mis a jour : 15"));
});

it("saves a count whose row leaves the list while it is typed, and none that was given up", async () => {
  const bacon = () => records().optionCatalog.get(R, "bacon").stock;
  records().optionCatalog.patch(R, "bacon", { stock: 40 });
  open("/stock?sub=items");

  const typeCount = async (count: string) => {
    // Takes the first editable count of the list, which has to be bacon's: the next line looks for
    // the field by that name.
    fireEvent.click((await screen.findAllByTitle("Cliquer pour editer"))[0]!);
    fireEvent.change(screen.getByLabelText("Quantite Bacon"), { target: { value: count } });
  };

  await typeCount("7");
  // Escape gives up the 7 and closes the field, with nothing sent.
  fireEvent.keyDown(screen.getByLabelText("Quantite Bacon"), { key: "Escape" });
  expect(screen.queryByLabelText("Quantite Bacon")).toBeNull();
  await typeCount("25");
  // The search takes the row away as scrolling does.
  fireEvent.change(screen.getByLabelText("Rechercher un produit ou un composant"), { target: { value: "cheddar" } });
  await waitFor(() => expect(bacon()).toBe(25));
  // One toast for two edits: the 25 was saved as its row vanished, and the abandoned 7 never was.
  expect(toasts()).toEqual(["Stock mis a jour"]);
});

// `null` stands for an entry that must be refused. A space, also the narrow no-break one, groups
// thousands, and "12,0" is plainly 12. "1,200" or "2.000" could mean thousands or a decimal, so
// neither is guessed at; a unit after the number is refused too.
it.each([
  ["1 200", 1200],
  ["1\u202f200", 1200],
  ["12,0", 12],
  ["1,200", null],
  ["2,000", null],
  ["2.000", null],
  ["12 kg", null],
])("books a delivery of %s as it was typed, or not at all", async (typed, received) => {
  setStock("cola", { quantity: 10 });
  open("/stock");
  await press("Entrée de stock");
  const dialog = within(await screen.findByRole("dialog"));
  await dialog.findByRole("option", { name: /^Cola/ });
  fireEvent.change(dialog.getByLabelText("Produit suivi en quantité"), { target: { value: "cola" } });
  fireEvent.change(dialog.getByLabelText("Quantité reçue"), { target: { value: typed } });
  fireEvent.click(dialog.getByRole("button", { name: "Enregistrer l’entrée" }));
  // Looked for without waiting: the refusal shows as soon as the button is clicked.
  if (received === null) dialog.getByText("Quantite invalide");
  else await waitFor(() => expect(toasts()).toEqual(["Entrée de stock enregistrée"]));
  // 10 + 1200 = 1210 for the first entry, and still 10 for one that is refused.
  expect(stockOf("cola")?.quantity).toBe(10 + (received ?? 0));
});

it("keeps selected what the server did not take of a change of many", async () => {
  setStock("fondant", { quantity: 3 });
  open("/stock?sub=articles");
  // What is counted comes first.
  await press("Trier par quantite");
  for (const name of [/Selectionner Cola/, /Selectionner Fondant/])
    fireEvent.click(await screen.findByRole("checkbox", { name }));
  // Removed behind the page's back after it was ticked, so the server can change only one of the
  // two. Fondant stays gone for the tests that follow.
  records().products.remove(R, "fondant");
  await press("Mettre en rupture");
  await waitFor(() => expect(toasts()).toEqual(["Erreur lors de la mise a jour groupee"]));
  // The failure of one does not undo the other: cola has been taken off sale.
  expect(stockOf("cola")?.isAvailable).toBe(false);
  // What stays selected is the one that failed, ready for another try.
  screen.getByText("1 produit sélectionné");
});

// The name of the button depends on the end: a stop with an end is cancelled, one without is
// lifted by putting the product back on sale.
it.each([
  ["counted, without an end", { quantity: 8, isAvailable: false }, "Remettre en vente"],
  ["uncounted, without an end", { isAvailable: false }, "Remettre en vente"],
  ["uncounted, with an end", { isAvailable: false, temporaryUnavailableUntil: "2999-01-01T00:00:00.000Z" }, "Annuler"],
])("lifts a stop of sale that the menu has set: %s", async (_what, stock, name) => {
  setStock("risotto", stock);
  open("/stock?sub=articles");
  fireEvent.change(await screen.findByLabelText("Rechercher un produit ou un composant"), {
    target: { value: "Risotto" },
  });
  await press(/^Risotto/);
  const panel = within(await screen.findByRole("complementary", { name: /^Risotto/ }));
  // Being uncounted must not make the panel claim that the product is always available while it is
  // stopped.
  expect(panel.queryByText(/toujours disponible/)).toBeNull();
  fireEvent.click(await panel.findByRole("button", { name }));
  // Lifting the stop leaves the count alone: 8 stays 8, and what was uncounted stays `null`
  // instead of turning into a number.
  await waitFor(() =>
    expect(stockOf("risotto")).toMatchObject({
      quantity: "quantity" in stock ? stock.quantity : null,
      isAvailable: true,
      temporaryUnavailableUntil: null,
    }),
  );
  await waitFor(() => expect(panel.queryByRole("button", { name })).toBeNull());
});

it("says that all is well once the last alert that was searched for is dealt with", async () => {
  // Makes every product and then every option uncounted. What nobody counts raises no alert, so
  // cola at 0 is the only one left.
  for (const { id } of records().products.list(R)) setStock(id, {});
  for (const { id } of records().optionCatalog.list(R)) records().optionCatalog.patch(R, id, { stock: null });
  setStock("cola", { quantity: 0 });
  open("/stock?section=alerts");
  fireEvent.change(await screen.findByPlaceholderText("Rechercher une alerte..."), { target: { value: "cola" } });
  await press("Réapprovisionner");
  await receive("10");
  // The search for "cola" is still in the field. The page must nevertheless say that there are no
  // alerts at all, not that the search found none.
  await screen.findByText("Aucune alerte");
});
