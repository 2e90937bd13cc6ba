import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { unsavedChangesStore } from "../unsaved";
import { lazyComponent } from "./lazyComponent";
import { LazyPage } from "./LazyPage";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
});
afterEach(cleanup);
afterAll(() => backEnd.dispose());

it("begins anew where the browser never asks for the file again, but not over what somebody edits", async () => {
  const reload = vi.spyOn(globalThis.location, "reload").mockImplementation(() => undefined);
  const { setGuard } = unsavedChangesStore.getState();
  render(<LazyPage component={lazyComponent(() => Promise.reject(new Error("kept as it failed")))} />);
  setGuard({ message: "", onSave: () => Promise.resolve(), onDiscard: () => undefined });
  await userEvent.click(await screen.findByRole("button", { name: "Reessayer" }));
  await screen.findByRole("button", { name: "Recharger" });
  expect(reload).not.toHaveBeenCalled();

  setGuard(null);
  await userEvent.click(screen.getByRole("button", { name: "Reessayer" }));
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce());
});
