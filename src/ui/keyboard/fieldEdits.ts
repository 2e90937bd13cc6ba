import { isEditableField, writeNatively } from "./fields";

export interface FieldEdit {
  value: string;
  caret: number;
}

type Edit = (value: string, start: number, end: number) => FieldEdit;

function clampSelection(value: string, start: number, end: number): [start: number, end: number] {
  const from = Number.isFinite(start) ? Math.min(Math.max(start, 0), value.length) : value.length;
  const to = Number.isFinite(end) ? Math.min(Math.max(end, from), value.length) : value.length;
  return [from, to];
}

export function insertText(value: string, start: number, end: number, text: string): FieldEdit {
  const [from, to] = clampSelection(value, start, end);
  return { value: value.slice(0, from) + text + value.slice(to), caret: from + text.length };
}

const isSecondHalf = (code: number) => code >= 0xdc00 && code <= 0xdfff;

export function deleteBackward(value: string, start: number, end: number): FieldEdit {
  const [from, to] = clampSelection(value, start, end);
  if (from !== to) return { value: value.slice(0, from) + value.slice(to), caret: from };
  if (from === 0) return { value, caret: 0 };

  // An emoji is two code units: half of one would be left as a broken character.
  const length = from >= 2 && isSecondHalf(value.charCodeAt(from - 1)) ? 2 : 1;
  return { value: value.slice(0, from - length) + value.slice(from), caret: from - length };
}

/** Changes the text of the field that has the focus, so that its screen takes it for typing. */
export function editFocusedField(edit: Edit): void {
  const field = document.activeElement;
  if (!isEditableField(field)) return;

  // A number field knows no selection: its missing start is the end of the value.
  const start = field.selectionStart ?? field.value.length;
  const { value, caret } = edit(field.value, start, field.selectionEnd ?? start);
  // The browser holds only its own typing to the field's limit.
  if (field.maxLength >= 0 && value.length > Math.max(field.maxLength, field.value.length)) return;

  writeNatively(field, value);
  field.dispatchEvent(new Event("input", { bubbles: true }));
  requestAnimationFrame(() => {
    try {
      field.setSelectionRange(caret, caret);
    } catch {
      // Number and e-mail fields refuse a caret and keep their own.
    }
  });
}

/**
 * A number field answers with nothing while its number is unfinished ("12."), and takes no such text either: written
 * key by key, 12.50 would become 50. Only the browser's own typing gets past that.
 */
const isNumberField = (element: Element | null) => element instanceof HTMLInputElement && element.type === "number";

/** As a key types it: the browser puts the text where the caret is, and moves it on. */
export function typeNatively(text: string): void {
  document.execCommand("insertText", false, text === "," && isNumberField(document.activeElement) ? "." : text);
}

export function typeText(text: string): void {
  if (isNumberField(document.activeElement)) typeNatively(text);
  else editFocusedField((value, start, end) => insertText(value, start, end, text));
}

export function eraseBackward(): void {
  if (isNumberField(document.activeElement)) document.execCommand("delete");
  else editFocusedField(deleteBackward);
}

/** Not every browser takes the comma of a French keyboard in a number field: 12,50 would become 1250. */
export function acceptDecimalComma(): () => void {
  const onBeforeInput = (event: InputEvent) => {
    if (event.data !== "," || !(event.target instanceof Element) || !isNumberField(event.target)) return;
    event.preventDefault();
    document.execCommand("insertText", false, ".");
  };

  document.addEventListener("beforeinput", onBeforeInput, true);
  return () => document.removeEventListener("beforeinput", onBeforeInput, true);
}

/**
 * What the Enter key of a real keyboard does: the event, then the form's submission unless the page took the event for
 * itself.
 */
export function pressEnter(): void {
  const field = document.activeElement;
  if (!field) return;

  const isFree = field.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Enter", code: "Enter", bubbles: true, cancelable: true }),
  );

  if (!isFree || !(field instanceof HTMLInputElement) || !field.form) return;

  const submit = [...field.form.elements].find(
    (element): element is HTMLButtonElement => element instanceof HTMLButtonElement && element.type === "submit",
  );

  submit?.click();
}
