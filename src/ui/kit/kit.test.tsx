import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, it, vi } from "vitest";
import { cn, ErrorRetry, ModuleTabs, POSButton, SearchInput, StickySaveBar, ToggleSwitch } from ".";
import { unsavedChangesStore } from "../unsaved";

afterEach(cleanup);

const user = userEvent.setup();

it("lets a caller's class win over the control's own", () => {
  expect(cn("p-4 text-sm", ["p-2", { hidden: false }], undefined)).toBe("text-sm p-2");
  render(<POSButton className="h-10">Envoyer</POSButton>);
  const { className } = screen.getByRole("button");
  expect([className.includes("h-10"), className.includes("h-12"), className.includes("bg-action")]).toEqual([
    true,
    false,
    true,
  ]);
});

it("switches without tapping the row it stands in, unless its caller says no", async () => {
  const onRow = vi.fn();
  const onChange = vi.fn();
  const ui = (props: object) => (
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions
    <div onClick={onRow}>
      <ToggleSwitch label="Actif" checked={false} onChange={onChange} {...props} />
    </div>
  );
  const { rerender } = render(ui({}));
  const toggle = screen.getByRole("switch", { name: "Actif", checked: false });
  await user.click(toggle);
  expect(onChange.mock.calls).toEqual([[true]]);
  rerender(ui({ onClick: (event: Event) => event.preventDefault() }));
  await user.click(toggle);
  rerender(ui({ disabled: true }));
  await user.click(toggle);
  expect(onChange).toHaveBeenCalledTimes(1);
  expect(onRow).not.toHaveBeenCalled();
});

it("offers to save only what can be saved", () => {
  const bar = (props: object) => <StickySaveBar dirty={false} saving={false} onSave={vi.fn()} {...props} />;
  const enabled = () =>
    screen
      .queryAllByRole("button")
      .map((button) => `${button.textContent}${(button as HTMLButtonElement).disabled ? " -" : ""}`);
  const { rerender, container } = render(bar({}));
  expect(container.innerHTML).toBe("");
  rerender(bar({ saving: true, onReset: vi.fn() }));
  expect(enabled()).toEqual(["Annuler -", "Enregistrement... -"]);
  rerender(bar({ dirty: true, canSave: false }));
  expect(enabled()).toEqual(["Enregistrer -"]);
  screen.getByRole("region", { name: "Modifications non enregistrées" });
});

it("asks about pending edits before another tab opens", async () => {
  const onChange = vi.fn();
  const tabs = [
    { id: "a", label: "Carte" },
    { id: "b", label: "Options" },
  ];

  render(<ModuleTabs tabs={tabs} active="a" onChange={onChange} />);
  const { setGuard, resolvePendingConfirmation } = unsavedChangesStore.getState();
  const isAsked = () => unsavedChangesStore.getState().pendingConfirmation !== null;
  setGuard({ message: "?", onSave: async () => {}, onDiscard: () => {} });
  await user.click(screen.getByRole("tab", { name: "Carte", selected: true }));
  expect(isAsked()).toBe(false);
  await user.click(screen.getByRole("tab", { name: "Options" }));
  expect([isAsked(), onChange.mock.calls.length]).toEqual([true, 0]);
  resolvePendingConfirmation("discard");
  await vi.waitFor(() => expect(onChange).toHaveBeenCalledWith("b"));
  setGuard(null);
});

it("shows the clear button and the retry as they can be used", async () => {
  const onClear = vi.fn();
  const { rerender } = render(<SearchInput value="" onChange={vi.fn()} onClear={onClear} placeholder="Chercher" />);
  expect(screen.queryByRole("button")).toBeNull();
  rerender(<SearchInput value="pizza" onChange={vi.fn()} onClear={onClear} placeholder="Chercher" />);
  await user.click(screen.getByRole("button", { name: "Effacer la recherche" }));
  expect(onClear).toHaveBeenCalledOnce();
  rerender(<ErrorRetry onRetry={vi.fn()} isRetrying />);
  screen.getByText("Erreur de chargement");
  expect((screen.getByRole("button", { name: "Chargement..." }) as HTMLButtonElement).disabled).toBe(true);
});
