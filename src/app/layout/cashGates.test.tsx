import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { CheckoutDialogs } from "@/register/checkout/CheckoutDialogs";
import { checkoutStore, closeCheckoutDialogs } from "@/register/checkout/checkoutStore";
import { CashOpeningGate } from "./CashGates";

let backEnd: BackEnd;
const question = () => screen.queryByRole("dialog", { name: "Ouverture de caisse" });

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
});
afterEach(cleanup);
afterAll(() => backEnd.dispose());

it("asks for the float once the server is there, and not between a customer and their payment", async () => {
  render(
    <MemoryRouter initialEntries={["/manual"]}>
      <CashOpeningGate />
      <CheckoutDialogs />
    </MemoryRouter>,
  );
  await waitFor(() => expect(question()).not.toBeNull());

  // Nobody could answer it now, and the till sells without the server.
  act(() => ConnectionStore.getState().markServerUnreachable());
  expect(question()).toBeNull();

  act(() => checkoutStore.setState({ dialog: "cash-calculator" }));
  act(() => ConnectionStore.getState().markServerReachable());
  expect(question()).toBeNull();
  act(closeCheckoutDialogs);
  expect(question()).not.toBeNull();

  fireEvent.click(screen.getByRole("button", { name: /^Ouvrir la caisse/ }));
  await waitFor(() => expect(cashSessionStore.getState().session?.isOpen).toBe(true));
  expect(question()).toBeNull();
});
