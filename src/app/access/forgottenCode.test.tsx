import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { getOwnerAccessState, setOwnerPin } from "@/core/access/ownerAccess";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { OwnerCodeGate } from "./OwnerCodeGate";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
});
afterAll(() => backEnd.dispose());
afterEach(cleanup);

const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));

async function openAs(role: "ADMIN" | "MANAGER") {
  const { sessions } = backEnd.context;
  const account = sessions.accounts.get("bistro", backEnd.addMember("bistro", `${role}@bistro.test`.toLowerCase(), role));
  authStore.getState().setAuth(sessions.open("bistro", account), { id: account.id, email: account.email, name: role, role, restaurantId: "bistro" }, "");
  await setOwnerPin("2468");
  render(<OwnerCodeGate>figures</OwnerCodeGate>, { wrapper: MemoryRouter });
}

it("lets an owner who has forgotten the code back in with their password, and nobody else", async () => {
  await openAs("MANAGER");
  expect(screen.queryByRole("button", { name: "Code patron oublié ?" })).toBeNull();
  cleanup();
  await openAs("ADMIN");
  press("Code patron oublié ?");
  const type = (value: string) => fireEvent.change(screen.getByLabelText(/^Mot de passe de admin@bistro.test/), { target: { value } });
  type("guess");
  press("Retirer le code");
  await screen.findByText("Mot de passe incorrect");
  expect(getOwnerAccessState()).toEqual({ enabled: true, hasPin: true });
  type(PASSWORD);
  press("Retirer le code");
  await screen.findByText("figures");
  expect(getOwnerAccessState()).toEqual({ enabled: false, hasPin: false });
  await vi.waitFor(() => expect(authStore.getState().user?.email).toBe("admin@bistro.test"));
});
