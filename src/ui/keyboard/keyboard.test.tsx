import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { type ReactNode, useState } from "react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { staffLockStore } from "@/core/staff/staffLockStore";
import {
  deleteBackward,
  insertText,
  replaceTypedOver,
  usePopupFieldEditor,
  VirtualKeyboard,
  virtualKeyboardStore,
} from ".";
import { DialogFrame } from "../dialogs";
import { pressEscape } from "../dialogs/wayBack";

afterEach(() => {
  cleanup();
  staffLockStore.setState({ locked: false });
  vi.restoreAllMocks();
});

it.each([
  [insertText("abcd", 1, 3, "X"), "aXd", 2],
  [insertText("ab", Number.NaN, 0, "c"), "abc", 3],
  [insertText("ab", -4, 9, "c"), "c", 1],
  [deleteBackward("a🍕", 3, 3), "a", 1],
  [deleteBackward("ab", 0, 0), "ab", 0],
  [deleteBackward("abcd", 1, 3), "ad", 1],
])("edits at the caret: %j", (edit, value, caret) => expect(edit).toEqual({ value, caret }));

function Field({ readOnly = false, maxLength = 20, onEnter = () => {} }) {
  const [text, setText] = useState("");

  return (
    <form onSubmit={(event) => (event.preventDefault(), onEnter())}>
      <input
        aria-label="Nom"
        readOnly={readOnly}
        maxLength={maxLength}
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
      <button type="submit">OK</button>
      <VirtualKeyboard />
    </form>
  );
}

describe("the till's own keyboard", () => {
  const user = userEvent.setup();

  const press = async (...names: string[]) => {
    for (const name of names) await user.click(screen.getByRole("button", { name }));
  };

  const field = () => screen.getByRole("textbox", { name: "Nom" }) as HTMLInputElement;
  beforeEach(() => virtualKeyboardStore.getState().setVisible(true));

  it("types into the focused field, which keeps its focus", async () => {
    const onEnter = vi.fn();
    render(<Field onEnter={onEnter} />);
    field().focus();
    await press("Shift", "A", "É", "Shift", "b", "?123", "@", "Effacer", "Espace", "Valider");
    expect([field().value, document.activeElement, onEnter.mock.calls.length]).toEqual(["AÉb ", field(), 1]);
    expect(localStorage.getItem("caisse_virtual_keyboard")).toBe("true");
    await press("Masquer le clavier");
    expect(screen.queryByRole("group")).toBeNull();
  });

  it("changes nothing that cannot be written", async () => {
    render(<Field readOnly />);
    field().focus();
    await press("a");
    field().blur();
    await press("b");
    expect(field().value).toBe("");
  });

  it("types no more than the field takes", async () => {
    render(<Field maxLength={2} />);
    field().focus();
    await press("a", "b", "c");
    expect(field().value).toBe("ab");
    field().setSelectionRange(0, 1);
    await press("c");
    expect(field().value).toBe("cb");
  });

  it("leaves a pad of digits free, and comes back with the next field", async () => {
    const keys = () => screen.queryByRole("group", { name: "Clavier a l'ecran" });
    const dialog = (content: ReactNode) => (
      <>
        <Field />
        {content && <DialogFrame label="Fond de caisse">{content}</DialogFrame>}
      </>
    );
    const { rerender } = render(dialog(null));
    expect(keys()).not.toBeNull();
    rerender(dialog(<button type="button">7</button>));
    await waitFor(() => expect(keys()).toBeNull());
    expect([virtualKeyboardStore.getState().visible, localStorage.getItem("caisse_virtual_keyboard")]).toEqual([
      true,
      "true",
    ]);
    rerender(dialog(<input aria-label="Note" />));
    await waitFor(() => expect(keys()).not.toBeNull());
    rerender(dialog(<input type="checkbox" aria-label="Reçu" />));
    await waitFor(() => expect(keys()).toBeNull());
    rerender(dialog(null));
    await waitFor(() => expect(keys()).not.toBeNull());
  });

  it("waits until a field among buttons is touched, and goes once another thing was pressed", async () => {
    render(
      <DialogFrame label="Encaisser" focus="dialog">
        <div data-keyboard-when-touched>
          <input aria-label="Pourboire" />
          <button type="button">Espèces</button>
        </div>
        <VirtualKeyboard />
      </DialogFrame>,
    );

    const keys = () => screen.queryByRole("group", { name: "Clavier a l'ecran" });
    await waitFor(() => expect(keys()).toBeNull());
    await user.click(screen.getByLabelText("Pourboire"));
    await waitFor(() => expect(keys()).not.toBeNull());
    await press("5");
    // Under the finger nothing moves: the field has lost the focus, and the button is not pressed yet.
    const cash = screen.getByRole("button", { name: "Espèces" });
    await user.pointer({ target: cash, keys: "[MouseLeft>]" });
    await new Promise((resolve) => setTimeout(resolve, 200));
    expect(keys()).not.toBeNull();
    await user.pointer({ target: cash, keys: "[/MouseLeft]" });
    await waitFor(() => expect(keys()).toBeNull());
    expect(screen.getByLabelText("Pourboire")).toHaveProperty("value", "5");
  });
});

describe("the field editor", () => {
  const onChange = vi.fn();

  function Page() {
    const editor = usePopupFieldEditor();

    return (
      <>
        <label>
          Prix du plat
          <input type="number" defaultValue="8" onChange={(event) => onChange(event.target.value)} />
        </label>
        <input aria-label="Nom" defaultValue="Nouveau groupe" />
        <div data-no-popup-editor="true">
          <input aria-label="Adresse" />
        </div>
        {editor}
      </>
    );
  }

  const touchScreen = (touch: boolean) =>
    vi
      .spyOn(window, "matchMedia")
      .mockImplementation((query) => ({ matches: touch && /coarse/.test(query) }) as MediaQueryList);

  const tap = (target: HTMLElement, { travel = 0, held = 0 } = {}) => {
    const now = Date.now();
    const clock = vi.spyOn(Date, "now").mockReturnValue(now);
    fireEvent.pointerDown(target, { pointerId: 1, pointerType: "touch", clientX: 10, clientY: 10 });
    fireEvent.pointerMove(target, { pointerId: 1, clientX: 10, clientY: 10 + travel });
    clock.mockReturnValue(now + held);
    fireEvent.pointerUp(target, { pointerId: 1, clientX: 10, clientY: 10 });
    clock.mockRestore();
  };

  const editor = () => screen.queryByRole("dialog");
  const price = () => screen.getByRole("spinbutton");

  it.each([
    ["a tap", true, {}, true],
    ["a drag", true, { travel: 13 }, false],
    ["a long press", true, { held: 801 }, false],
    ["a mouse", false, {}, false],
  ])("answers %s", (_, touch, gesture, opens) => {
    touchScreen(touch);
    render(<Page />);
    tap(price(), gesture);
    expect(editor() !== null).toBe(opens);
  });

  it("stays away from fields that are already at the top", () => {
    touchScreen(true);
    render(<Page />);
    tap(screen.getByRole("textbox", { name: "Adresse" }));
    expect(editor()).toBeNull();
  });

  it("writes into the real field, decimal comma included", () => {
    touchScreen(true);
    render(<Page />);
    tap(price());
    const input = screen.getByRole("textbox", { name: "Prix du plat" }) as HTMLInputElement;
    expect([input.type, input.inputMode, input.value]).toEqual(["text", "decimal", "8"]);
    // By the touch itself: a moment later, an iPad would bring up no keyboard.
    expect(document.activeElement).toBe(input);
    fireEvent.change(input, { target: { value: "8,5" } });
    expect(onChange).toHaveBeenLastCalledWith("8.5");
    expect(input.value).toBe("8,5");
    fireEvent.keyDown(input, { key: "Enter" });
    expect(editor()).toBeNull();
  });

  it.each([
    ["comes selected is typed over", 0, 14],
    ["is being corrected goes on at its end", 14, 14],
  ])("has a name that %s", async (_, from, to) => {
    touchScreen(true);
    render(<Page />);
    const field = screen.getByRole("textbox", { name: "Nom" }) as HTMLInputElement;
    field.focus();
    field.setSelectionRange(from, to);
    tap(field);
    const copy = within(screen.getByRole("dialog")).getByRole("textbox") as HTMLInputElement;
    await waitFor(() => expect(document.activeElement).toBe(copy));
    expect([copy.selectionStart, copy.selectionEnd]).toEqual([from, to]);
  });

  const finish = () => fireEvent.click(screen.getByRole("button", { name: "Terminer" }));

  it.each([
    ["a suggested name", "Table 8", 0],
    ["a name that somebody has typed", "Nadia B", 7],
  ])("types over %s only, on a touch screen and with keys", async (_, value, from) => {
    touchScreen(true);
    const stop = replaceTypedOver();

    function Name() {
      const editor = usePopupFieldEditor();

      return (
        <>
          <input aria-label="Nom du client" data-suggested="Table 8" defaultValue={value} />
          {editor}
        </>
      );
    }

    render(<Name />);
    const field = screen.getByRole("textbox", { name: "Nom du client" }) as HTMLInputElement;
    tap(field);
    const copy = within(screen.getByRole("dialog")).getByRole("textbox") as HTMLInputElement;
    await waitFor(() => expect(document.activeElement).toBe(copy));
    expect([copy.selectionStart, copy.selectionEnd]).toEqual([from, 7]);
    finish();
    field.setSelectionRange(7, 7);
    field.focus();
    expect([field.selectionStart, field.selectionEnd]).toEqual([from, 7]);
    stop();
  });

  it.each([
    ["which already had the focus", true, finish],
    ["which never gets it", false, finish],
    ["which is left with the phone's Back", false, () => act(pressEscape)],
    ["over which another window locks the till", false, () => act(() => staffLockStore.setState({ locked: true }))],
  ])("has a field that saves when it is left save once, and what was typed: one %s", async (_, hasFocus, leave) => {
    const saved: string[] = [];
    touchScreen(true);

    function Name() {
      const editor = usePopupFieldEditor();

      return (
        <>
          <input aria-label="Nom" defaultValue="1" onBlur={({ target }) => saved.push(target.value)} />
          {editor}
        </>
      );
    }

    render(<Name />);
    const field = screen.getByRole("textbox", { name: "Nom" });
    if (hasFocus) field.focus();
    tap(field);
    const copy = within(screen.getByRole("dialog")).getByRole("textbox");
    await waitFor(() => expect(document.activeElement).toBe(copy));
    fireEvent.change(copy, { target: { value: "Fenêtre" } });
    expect(saved).toEqual([]);
    leave();
    expect(saved).toEqual(["Fenêtre"]);
    expect(editor()).toBeNull();
  });
});
