import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { MemoryRouter, Route, Routes } from "react-router";
import { afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { isOwnerAccessUnlocked } from "@/core/access/ownerAccess";
import { setOwnerPin } from "@/core/access/ownerPin";
import { FRAME_PARTS } from "../layout/pages";
import { OwnerCodeGate } from "./OwnerCodeGate";
import { useOwnerAccess } from "./useOwnerAccess";

beforeAll(() => FRAME_PARTS.ownerCode.load());
beforeEach(() => setOwnerPin("2468"));
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const press = (...names: string[]) => names.forEach((name) => fireEvent.click(screen.getByRole("button", { name })));

const openStats = () =>
  render(
    <MemoryRouter initialEntries={["/stats"]}>
      <Routes>
        <Route path="/" element="home" />
        <Route path="/stats" element={<OwnerCodeGate>figures</OwnerCodeGate>} />
      </Routes>
    </MemoryRouter>,
  );

it("opens a guarded page for the right code only, and the others with it for a while", async () => {
  const first = openStats();
  press("2", "4", "6");
  expect((screen.getByRole("button", { name: "OK" }) as HTMLButtonElement).disabled).toBe(true);
  press("9", "1", "OK");
  await screen.findByText("Code patron incorrect");
  expect(screen.queryByText("figures")).toBeNull();
  press("2", "4", "6", "8", "OK");
  await screen.findByText("figures");
  first.unmount();

  const second = openStats();
  expect(screen.getByText("figures")).toBeTruthy();
  second.unmount();
  vi.useFakeTimers({ now: Date.now() + 16 * 60_000, toFake: ["Date"] });
  openStats();
  expect(screen.getByRole("dialog", { name: "Code patron requis" })).toBeTruthy();
});

it("leaves a guarded page without its code for the home screen", () => {
  openStats();
  press("Fermer");
  expect(screen.getByText("home")).toBeTruthy();
});

it("runs a guarded action after the code, and not after a refusal to give it", async () => {
  const action = vi.fn();

  function Screen() {
    const { requestOwnerAccess, ownerAccessModal } = useOwnerAccess();

    return (
      <>
        <button type="button" onClick={() => requestOwnerAccess(action, "Code", "Pour la caisse")}>
          Cloture
        </button>
        {ownerAccessModal}
      </>
    );
  }

  render(<Screen />);
  press("Cloture", "Fermer");
  press("Cloture", "2", "4", "6", "8", "OK", "Fermer");
  await waitFor(() => expect(isOwnerAccessUnlocked()).toBe(true));
  expect(action).not.toHaveBeenCalled();
  await setOwnerPin("2468");
  press("Cloture", "2", "4", "6", "8", "OK");
  await waitFor(() => expect(action).toHaveBeenCalledOnce());
  expect(isOwnerAccessUnlocked()).toBe(true);
  press("Cloture");
  expect(action).toHaveBeenCalledTimes(2);
});
