import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { afterEach, describe, expect, it, vi } from "vitest";
import { type Confirm, DialogFrame, ModalShell, type Prompt, useConfirm, useFocusTrap, usePrompt } from ".";

afterEach(cleanup);

const user = userEvent.setup();
const press = (name: string) => user.click(screen.getByRole("button", { name }));
const buttons = () => screen.getAllByRole("button").map((button) => button.textContent);

function Asker({ ask, onAnswer }: { ask: (dialogs: { confirm: Confirm; prompt: Prompt }) => Promise<unknown>; onAnswer: (answer: unknown) => void }) {
  const question = useConfirm();
  const form = usePrompt();
  return (
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-noninteractive-element-interactions
    <form onClick={() => onAnswer("tapped the row behind")} onSubmit={() => onAnswer("sent the form behind")}>
      <button type="button" onClick={(event) => (event.stopPropagation(), void ask({ confirm: question.confirm, prompt: form.prompt }).then(onAnswer))}>
        Demander
      </button>
      {question.dialog}
      {form.dialog}
    </form>
  );
}

describe("a question", () => {
  it.each([
    [undefined, undefined, ["Annuler", "Confirmer"]],
    ["danger", undefined, ["Annuler", "Supprimer"]],
    ["danger", { confirm: "Rembourser" }, ["Annuler", "Rembourser"]],
    ["warning", { cancel: "Retour" }, ["Retour", "Confirmer"]],
  ] as const)("of the kind %s with the labels %j offers %j", async (variant, labels, expected) => {
    const onAnswer = vi.fn();
    render(<Asker ask={({ confirm }) => confirm("Sûr ?", "Vraiment ?", variant, labels)} onAnswer={onAnswer} />);
    await press("Demander");
    expect(buttons().slice(1)).toEqual(expected);
    const dialog = screen.getByRole("alertdialog", { name: "Sûr ?" });
    fireEvent.click(dialog.parentElement as HTMLElement);
    await user.keyboard("{Escape}");
    expect(onAnswer).not.toHaveBeenCalled();
    await press(expected[1]);
    expect(onAnswer.mock.calls).toEqual([[true]]);
    expect(screen.queryByRole("alertdialog")).toBeNull();
  });
});

describe("a small form", () => {
  const fields = [
    { key: "name", label: "Nom" },
    { key: "seats", label: "Places", type: "number", min: 1, defaultValue: "4" },
  ];

  it("answers with what was typed, and starts from its defaults each time", async () => {
    const onAnswer = vi.fn();
    render(<Asker ask={({ prompt }) => prompt("Table", fields)} onAnswer={onAnswer} />);
    await press("Demander");
    const name = screen.getByRole("textbox", { name: "Nom" });
    await waitFor(() => expect(document.activeElement).toBe(name));
    await user.type(name, " Terrasse {Enter}");
    expect(onAnswer.mock.calls).toEqual([[{ name: " Terrasse ", seats: "4" }]]);
    await press("Demander");
    expect((screen.getByRole("textbox", { name: "Nom" }) as HTMLInputElement).value).toBe("");
    fireEvent.click(screen.getByRole("dialog"));
    expect(onAnswer).toHaveBeenCalledTimes(1);
    fireEvent.click(screen.getByRole("dialog").parentElement as HTMLElement);
    await waitFor(() => expect(onAnswer).toHaveBeenLastCalledWith(null));
  });

  it("selects the default, so that typing replaces it", async () => {
    const onAnswer = vi.fn();
    render(<Asker ask={({ prompt }) => prompt("Couverts", [{ key: "n", label: "Nombre", defaultValue: "4" }])} onAnswer={onAnswer} />);
    await press("Demander");
    const input = screen.getByRole("textbox", { name: "Nombre" }) as HTMLInputElement;
    await waitFor(() => expect([input.selectionStart, input.selectionEnd]).toEqual([0, 1]));
    await user.keyboard("6{Enter}");
    expect(onAnswer).toHaveBeenCalledWith({ n: "6" });
  });
});

it("keeps the focus in a dialog and gives it back", async () => {
  const onClose = vi.fn();
  const page = (open: boolean) => (
    <>
      <button type="button">Ouvrir</button>
      {open && (
        <ModalShell title="Commande" onClose={onClose} footer={<button type="button">Payer</button>}>
          <input aria-label="Note" />
        </ModalShell>
      )}
    </>
  );
  const { rerender } = render(page(false));
  const opener = screen.getByRole("button", { name: "Ouvrir" });
  opener.focus();
  rerender(page(true));
  const close = screen.getByRole("button", { name: "Fermer" });
  expect(document.activeElement).toBe(close);
  await user.tab({ shift: true });
  expect(document.activeElement?.textContent).toBe("Payer");
  await user.tab();
  expect(document.activeElement).toBe(close);

  // A text selected with the finger may end beside the dialog.
  const backdrop = screen.getByRole("dialog").parentElement as HTMLElement;
  fireEvent.pointerDown(screen.getByRole("textbox"));
  fireEvent.click(backdrop);
  expect(onClose).not.toHaveBeenCalled();
  fireEvent.pointerDown(backdrop);
  fireEvent.click(backdrop);
  expect(onClose).toHaveBeenCalledOnce();
  rerender(page(false));
  expect(document.activeElement).toBe(opener);
});

it("leaves the focus alone when it is already inside", () => {
  function Dialog() {
    const trap = useFocusTrap();
    return (
      <div ref={trap}>
        <button type="button">Un</button>
        <input autoFocus aria-label="Deux" />
      </div>
    );
  }
  render(<Dialog />);
  expect(document.activeElement).toBe(screen.getByRole("textbox"));
});

it("closes the dialog on top by Escape, and the one under it by the next", async () => {
  const closed: string[] = [];
  const Stack = () => {
    const [open, setOpen] = useState(["under", "over"]);
    return open.map((name) => (
      <DialogFrame
        key={name}
        label={name}
        onEscape={() => {
          closed.push(name);
          setOpen((names) => names.filter((other) => other !== name));
        }}
      >
        <input aria-label={name} />
      </DialogFrame>
    ));
  };
  render(<Stack />);
  await user.keyboard("{Escape}");
  expect(closed).toEqual(["over"]);
  await user.keyboard("{Escape}");
  expect(closed).toEqual(["over", "under"]);
});
