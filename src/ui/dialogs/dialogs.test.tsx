import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { Activity, type ReactNode, useState } from "react";
import { afterEach, describe, expect, it, vi } from "vitest";
import { wait } from "@/core/lib/wait";
import {
  type Confirm,
  DialogFrame,
  ModalShell,
  type Prompt,
  useConfirm,
  useFocusTrap,
  useOpeningFocus,
  usePrompt,
} from ".";
import { useEscapeKey } from "./useEscapeKey";

afterEach(cleanup);

const user = userEvent.setup();
const press = (name: string) => user.click(screen.getByRole("button", { name }));
const buttons = () => screen.getAllByRole("button").map((button) => button.textContent);

function Asker({
  ask,
  onAnswer,
}: {
  ask: (dialogs: { confirm: Confirm; prompt: Prompt }) => Promise<unknown>;
  onAnswer: (answer: unknown) => void;
}) {
  const question = useConfirm();
  const form = usePrompt();

  return (
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-noninteractive-element-interactions
    <form onClick={() => onAnswer("tapped the row behind")} onSubmit={() => onAnswer("sent the form behind")}>
      <button
        type="button"
        onClick={(event) => (
          event.stopPropagation(),
          void ask({ confirm: question.confirm, prompt: form.prompt }).then(onAnswer)
        )}
      >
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
    render(
      <Asker
        ask={({ prompt }) => prompt("Couverts", [{ key: "n", label: "Nombre", defaultValue: "4" }])}
        onAnswer={onAnswer}
      />,
    );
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
  expect(document.activeElement).toBe(screen.getByRole("textbox"));
  await user.tab({ shift: true });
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
  await user.keyboard("{Escape}");
  expect(onClose).toHaveBeenCalledTimes(2);
  rerender(page(false));
  expect(document.activeElement).toBe(opener);
});

it("keeps Tab in a dialog that ends with controls where Tab does not stop", async () => {
  render(
    <>
      <ModalShell title="Options" onClose={() => {}}>
        <input type="radio" name="size" aria-label="Petit" defaultChecked />
        <input type="radio" name="size" aria-label="Grand" />
        <button type="button" disabled>
          Ajouter
        </button>
        <button type="button" tabIndex={-1}>
          Cuisson
        </button>
      </ModalShell>
      <button type="button">Derrière</button>
    </>,
  );
  const [first, last] = [screen.getByRole("button", { name: "Fermer" }), screen.getByRole("radio", { name: "Petit" })];
  first.focus();
  await user.tab({ shift: true });
  expect(document.activeElement).toBe(last);
  await user.tab();
  expect(document.activeElement).toBe(first);
  screen.getByRole("button", { name: "Cuisson" }).focus();
  await user.tab();
  expect(document.activeElement).toBe(first);
});

describe("the focus of what opens", () => {
  const onPress = vi.fn();
  const button = (
    <button type="button" onClick={onPress}>
      Supprimer
    </button>
  );

  function Panel({ focus }: { focus: "beside" | undefined }) {
    return <div ref={useFocusTrap({ focus })}>{button}</div>;
  }

  const page = (shown?: ReactNode) => (
    <>
      <input aria-label="Recherche" />
      {shown}
    </>
  );

  it.each([
    [
      "a dialog with a field",
      <DialogFrame key="" label="Ouvert">
        {button}
        <input type="checkbox" />
        <input readOnly />
        <input aria-label="Nom" />
      </DialogFrame>,
      "Nom",
    ],
    [
      "a dialog whose other field takes it",
      <DialogFrame key="" label="Ouvert">
        <input />
        <input autoFocus aria-label="Montant" />
      </DialogFrame>,
      "Montant",
    ],
    [
      "a dialog without a field",
      <DialogFrame key="" label="Ouvert">
        {button}
      </DialogFrame>,
      "Ouvert",
    ],
    [
      "a dialog that hears the keys",
      <DialogFrame key="" label="Ouvert" focus="dialog">
        <input />
      </DialogFrame>,
      "Ouvert",
    ],
    ["a panel beside the page", <Panel key="" focus="beside" />, "Recherche"],
  ])("%s: from where somebody typed, and back there", async (_, opened, expected) => {
    onPress.mockClear();
    const { rerender } = render(page());
    const search = screen.getByRole("textbox");
    search.focus();
    rerender(page(opened));
    const focused = document.activeElement as HTMLElement;
    expect(focused.getAttribute("aria-label")).toBe(expected);
    await user.keyboard("{Enter} ");
    expect(onPress).not.toHaveBeenCalled();
    rerender(page());
    expect(document.activeElement).toBe(search);
  });

  it("stays with whoever went on elsewhere before it closed", () => {
    const { rerender } = render(page());
    rerender(page(<Panel focus="beside" />));
    screen.getByRole("textbox").focus();
    rerender(page());
    expect(document.activeElement).toBe(screen.getByRole("textbox"));
  });
});

it("loses no text and no work by one Escape, and closes when nothing would be lost", async () => {
  const onDismiss = vi.fn();
  const dialog = (holdsWork = false) => (
    <DialogFrame label="Article libre" onDismiss={onDismiss} holdsWork={holdsWork}>
      <input aria-label="Nom" />
      <button type="button">Ajouter</button>
    </DialogFrame>
  );
  const { rerender } = render(dialog());

  const closedBy = async (keys: string) => {
    onDismiss.mockClear();
    await user.keyboard(keys);
    return onDismiss.mock.calls.length;
  };

  expect(await closedBy("{Escape}")).toBe(1);
  expect(await closedBy("Thé{Tab}{Escape}")).toBe(0);
  expect(await closedBy("{Escape}")).toBe(1);
  rerender(dialog(true));
  expect(await closedBy("{Escape}{Escape}")).toBe(0);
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

it("closes the latest alone of what stands over a dialog", async () => {
  const closed: string[] = [];

  function Floating({ name }: { name: string }) {
    const [isOpen, setOpen] = useState(false);

    const close = () => {
      closed.push(name);
      setOpen(false);
    };

    useEscapeKey(isOpen ? close : undefined);

    return (
      <button type="button" onClick={() => setOpen(true)}>
        {name}
      </button>
    );
  }

  render(
    <ModalShell title="Article" onClose={() => closed.push("dialog")}>
      <Floating name="field" />
      <Floating name="list" />
    </ModalShell>,
  );

  await press("list");
  await press("field");
  await user.keyboard("{Escape}{Escape}{Escape}");
  expect(closed).toEqual(["field", "list", "dialog"]);
});

it("gives its first field the focus once, and leaves what was typed there before the till was locked", async () => {
  function Name() {
    const field = useOpeningFocus();
    return <input ref={field} aria-label="Nom" defaultValue="Client" />;
  }

  const page = (mode: "visible" | "hidden") => (
    <Activity mode={mode}>
      <Name />
    </Activity>
  );

  const { rerender } = render(page("visible"));
  const field = screen.getByRole<HTMLInputElement>("textbox", { name: "Nom" });
  await waitFor(() => expect(document.activeElement).toBe(field));
  await user.keyboard("Zoé");
  expect(field.value).toBe("Zoé");
  rerender(page("hidden"));
  rerender(page("visible"));
  await wait(20);
  await user.keyboard(" B");
  expect(field.value).toBe("Zoé B");
});
