import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter, Route, Routes } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { sendTableItemsToKitchen } from "@/kitchen/table/sendTableItems";
import { sendUnsentMoney } from "@/payments/closing/unsentMoney";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { TableSessionPage } from "./TableSessionPage";

const TABLE = "table-5";

let backEnd: BackEnd;
beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd();
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
  await businessStore.getState().loadConfig();
  await tableStore.getState().loadFloorPlanFromBackend();
});
afterEach(cleanup);
afterAll(() => backEnd.dispose());

const open = () =>
  render(
    <MemoryRouter initialEntries={[`/tables/${TABLE}`]}>
      <Routes>
        <Route path="/tables/:tableId" element={<TableSessionPage />} />
        <Route path="/tables" element="the floor plan" />
      </Routes>
    </MemoryRouter>,
  );

/** Presses a button once it can be pressed. */
const press = async (name: string | RegExp) => {
  const button = await vi.waitFor(() => {
    const last = screen.queryAllByRole<HTMLButtonElement>("button", { name }).at(-1);
    if (!last || last.disabled) throw new Error(`${name} cannot be pressed`);
    return last;
  }, 20_000);

  await userEvent.click(button);
};

it("lets other customers be served while a table's cash waits for the server, and books it once afterwards", async () => {
  const { openSession, addLinesToTable } = tableStore.getState();
  openSession(TABLE, 2);
  const items = addLinesToTable(TABLE, [{ menuItemId: "custom-16", name: "Planche", price: 16, quantity: 1 }]);
  await sendTableItemsToKitchen({ tableId: TABLE, tableName: "5", restaurantId: COMPTOIR.id, items });
  open();
  await press("Appeler l'addition");
  await press("Tout sélectionner");
  await press(/^Espèces/);
  backEnd.faults.dropAnswer = () => true;
  await press("Valider le paiement espèces");
  await screen.findByText("Valider sa part");
  await press("Fermer");
  await screen.findByText("the floor plan");
  cleanup();

  // Whoever comes back to the table finds what was given, and is not asked for it again.
  backEnd.faults.dropAnswer = () => false;
  // The drawer is not closed without a word that it is missing.
  expect(await sendUnsentMoney()).toBe(1);
  open();
  await press("Valider sa part");
  await screen.findByText("the floor plan");
  expect(await sendUnsentMoney()).toBe(0);
  const { payments } = kinds(backEnd.context.store);
  expect(payments.list(COMPTOIR.id).map(({ method, amount }) => [method, amount])).toEqual([["CASH", 16]]);
});
