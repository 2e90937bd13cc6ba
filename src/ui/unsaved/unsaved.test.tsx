import { act, cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { guardedNavigate, STILL_SAVING, UnsavedChangesDialog, unsavedChangesStore, useUnsavedGuard } from ".";

const user = userEvent.setup();
const press = (name: string) => user.click(screen.getByRole("button", { name }));

interface FormProps {
  dirty: boolean;
  save?: () => Promise<unknown>;
  discard?: () => void;
  message?: string;
}

function Form({ dirty, save = async () => {}, discard, message }: FormProps) {
  useUnsavedGuard(dirty, save, discard, message);

  return (
    <>
      <a href="#/stock">
        <span>Stock</span>
      </a>
      <UnsavedChangesDialog />
    </>
  );
}

beforeEach(() => {
  window.location.hash = "#/menu";
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const leave = async () => {
  await user.click(screen.getByText("Stock"));
  await screen.findByText("Modifications non enregistrees");
};

it("asks what becomes of the edits before a link is followed", async () => {
  const save = vi.fn(async () => {});
  const discard = vi.fn();
  const { rerender } = render(<Form dirty save={save} discard={discard} />);
  rerender(<Form dirty save={save} discard={discard} message="Enregistrer la carte ?" />);
  await leave();
  screen.getByText("Enregistrer la carte ?");
  await press("Annuler");
  expect([window.location.hash, save.mock.calls.length, discard.mock.calls.length]).toEqual(["#/menu", 0, 0]);
  await leave();
  await press("Quitter sans enregistrer");
  await waitFor(() => expect(window.location.hash).toBe("#/stock"));
  expect([save.mock.calls.length, discard.mock.calls.length]).toEqual([0, 1]);
});

it("follows the link only after a save that worked", async () => {
  vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response());
  const save = vi.fn(async () => {}).mockRejectedValueOnce(new Error("refusé"));
  render(<Form dirty save={save} />);
  await leave();
  await press("Enregistrer et continuer");
  await waitFor(() => expect(save).toHaveBeenCalledOnce());
  expect([window.location.hash, screen.queryByRole("alertdialog")]).toEqual(["#/menu", null]);
  await leave();
  await press("Enregistrer et continuer");
  await waitFor(() => expect(window.location.hash).toBe("#/stock"));
});

it("is answered with no by Escape, which nothing behind it hears", async () => {
  const behind = vi.fn();
  const listen = ({ defaultPrevented }: Event) => void (defaultPrevented || behind());
  window.addEventListener("keydown", listen);
  render(<Form dirty />);
  await leave();
  await user.keyboard("{Escape}");
  expect([screen.queryByRole("alertdialog"), window.location.hash, behind.mock.calls.length]).toEqual([
    null,
    "#/menu",
    0,
  ]);
  window.removeEventListener("keydown", listen);
});

it("goes where the person wanted to go last, when a save takes its time", async () => {
  let end = () => {};
  const ways: string[] = [];
  render(<Form dirty save={() => new Promise<void>((done) => (end = done))} />);
  act(() => guardedNavigate(() => ways.push("first")));
  await press("Enregistrer et continuer");
  act(() => guardedNavigate(() => ways.push("second")));
  end();
  await press("Quitter sans enregistrer");
  await waitFor(() => expect(ways).toEqual(["second"]));
});

it("asks nobody about edits that were saved while they pressed once more", async () => {
  let end = () => {};
  const ways: string[] = [];

  function Saved() {
    const [isDirty, setDirty] = useState(true);
    const save = () => new Promise<void>((done) => (end = done)).then(() => setDirty(false));
    return <Form dirty={isDirty} save={save} />;
  }

  render(<Saved />);
  act(() => guardedNavigate(() => ways.push("first")));
  await press("Enregistrer et continuer");
  act(() => guardedNavigate(() => ways.push("again")));
  await screen.findByRole("alertdialog");
  end();
  await waitFor(() => expect([ways, screen.queryByRole("alertdialog")]).toEqual([["again"], null]));
});

it.each([false, true])("leaves once the form's own button has saved, also if told to save: %s", async (isTold) => {
  const ways: string[] = [];
  const save = vi.fn(async () => STILL_SAVING);
  const { rerender } = render(<Form dirty save={save} />);
  act(() => guardedNavigate(() => ways.push("tables")));
  if (isTold) await press("Enregistrer et continuer");
  await screen.findByRole("alertdialog");
  expect([ways, save.mock.calls.length]).toEqual([[], Number(isTold)]);
  rerender(<Form dirty={false} />);
  await waitFor(() => expect([ways, screen.queryByRole("alertdialog")]).toEqual([["tables"], null]));
});

it.each<[string, (ways: string[]) => unknown, string[]]>([
  ["a button", (ways) => guardedNavigate(() => ways.push("second")), ["second"]],
  ["a link", () => user.click(screen.getByText("Stock")), []],
])(
  "stays where %s led since, when a save goes on after its form has nothing left to save",
  async (_what, go, expected) => {
    let end = () => {};
    let isEnded = false;
    const ways: string[] = [];

    function Saved() {
      const [isDirty, setDirty] = useState(true);

      const save = async () => {
        setDirty(false);
        await new Promise<void>((done) => (end = done));
        isEnded = true;
      };

      return <Form dirty={isDirty} save={save} />;
    }

    render(<Saved />);
    act(() => guardedNavigate(() => ways.push("first")));
    await press("Enregistrer et continuer");
    await waitFor(() => expect(unsavedChangesStore.getState().guard).toBeNull());
    await act(async () => void (await go(ways)));
    end();
    await waitFor(() => expect(isEnded).toBe(true));
    await act(() => new Promise((resolve) => setTimeout(resolve, 20)));
    expect(ways).toEqual(expected);
  },
);

it("stands in nobody's way without edits, and protects the form that has them", () => {
  const go = vi.fn();
  const unload = () => window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  const { rerender } = render(<Form dirty />);
  expect(unload()).toBe(false);
  const other = { message: "", onSave: async () => {}, onDiscard: () => {} };
  act(() => unsavedChangesStore.getState().setGuard(other));
  rerender(<Form dirty={false} />);
  expect(unsavedChangesStore.getState().guard).toBe(other);
  act(() => unsavedChangesStore.getState().setGuard(null));
  rerender(<Form dirty={false} />);
  expect(unload()).toBe(true);
  guardedNavigate(go);
  expect(go).toHaveBeenCalledOnce();
});
