import { isNativePlatform } from "@/core/platform/platform";
import { tr } from "@/i18n";

export type TextField = HTMLInputElement | HTMLTextAreaElement;

const TEXT_TYPES = new Set(["", "text", "search", "email", "password", "tel", "url", "number"]);
const TRACKED_TYPES = new Set([...TEXT_TYPES, "date", "datetime-local", "month", "time", "week"]);

/** Also where a group of fields is disabled as a whole. */
const isWritable = (field: TextField) => !field.matches(":disabled") && !field.readOnly;

const typeOf = (input: HTMLInputElement) => (input.getAttribute("type") ?? "text").toLowerCase();

export const isTextField = (element: unknown): element is TextField =>
  element instanceof HTMLTextAreaElement || (element instanceof HTMLInputElement && TEXT_TYPES.has(typeOf(element)));

/** A text field that accepts typing. */
export const isEditableField = (element: unknown): element is TextField => isTextField(element) && isWritable(element);

/**
 * A field for an amount or a number of things. One for digits that name something, such as a postal code, has the input
 * mode "numeric".
 */
export const isAmountField = (element: unknown): element is TextField =>
  isEditableField(element) && (element.type === "number" || element.inputMode === "decimal");

/**
 * Whoever enters such a field types a new value: hung onto the one that stands there, "9,20" on "8.50" would be
 * 8 509,20, and "Nadia" on a suggested "Table 8" somebody called "Table 8Nadia". `data-suggested` names a suggestion.
 */
export const isTypedOver = (element: unknown): element is TextField =>
  isAmountField(element) ||
  (isEditableField(element) && element.value !== "" && element.dataset.suggested === element.value);

const isEditorField = (element: Element) => element instanceof HTMLElement && element.dataset.keyboardEditor === "true";

/** Anything that brings up a system keyboard or wheel, and so has to stay in view. */
export function isKeyboardTrackedField(element: unknown): element is HTMLElement {
  if (!(element instanceof HTMLElement)) return false;
  if (isEditorField(element) || element.isContentEditable || element.getAttribute("contenteditable") === "true")
    return true;
  if (element instanceof HTMLSelectElement) return !element.disabled;
  if (element instanceof HTMLTextAreaElement) return isWritable(element);
  return element instanceof HTMLInputElement && isWritable(element) && TRACKED_TYPES.has(typeOf(element));
}

export const isPopupEligibleField = (element: unknown): element is TextField =>
  isEditableField(element) && !isEditorField(element) && element.closest('[data-no-popup-editor="true"]') === null;

/** People hold the device, or touch its screen: the system's keyboard covers the lower half of the page. */
export const isTouchEditingDevice = (): boolean =>
  isNativePlatform() || window.matchMedia("(pointer: coarse)").matches || window.matchMedia("(hover: none)").matches;

/** The page's framework watches the value through its own setter: only the element kind's setter counts as typing. */
export function writeNatively(field: TextField, value: string): void {
  const prototype = field instanceof HTMLTextAreaElement ? HTMLTextAreaElement.prototype : HTMLInputElement.prototype;
  const setter = Object.getOwnPropertyDescriptor(prototype, "value")?.set;
  if (setter) setter.call(field, value);
  else field.value = value;
}

/** A French keypad types a decimal comma, which a number field would take for no number at all. */
const asNumberText = (value: string) => value.trim().replace(",", ".").replace(/\.$/, "");

export function writeFieldValue(field: TextField, value: string): void {
  writeNatively(field, field instanceof HTMLInputElement && typeOf(field) === "number" ? asNumberText(value) : value);
  field.dispatchEvent(new Event("input", { bubbles: true }));
  field.dispatchEvent(new Event("change", { bubbles: true }));
}

const textOf = (element: Element | null | undefined) => element?.textContent?.trim() ?? "";

export function fieldLabelFor(field: TextField): string {
  const labelledBy = (field.getAttribute("aria-labelledby") ?? "").split(/\s+/).filter(Boolean);
  const named = labelledBy.map((id) => textOf(document.getElementById(id))).filter(Boolean);
  const ownLabel = field.id ? document.querySelector(`label[for="${CSS.escape(field.id)}"]`) : null;

  return (
    named.join(" ") ||
    field.getAttribute("aria-label")?.trim() ||
    textOf(ownLabel) ||
    textOf(field.closest("label")) ||
    field.placeholder ||
    field.name ||
    tr("Saisie")
  );
}

/** What the field editor copies from the field it stands in for. */
export interface PopupFieldSnapshot {
  id: number;
  label: string;
  value: string;
  placeholder: string;
  /** What is typed at once takes the place of the value. */
  isReplaced: boolean;
  inputType: string;
  inputMode?: string;
  multiline: boolean;
  maxLength?: number;
  min?: string;
  max?: string;
  step?: string;
}

/** What came selected, such as "Nouveau groupe", is there to be typed over in the copy too. */
const isSelectedWhole = (field: TextField): boolean =>
  field === document.activeElement &&
  field.value !== "" &&
  field.selectionStart === 0 &&
  field.selectionEnd === field.value.length;

export function snapshotField(field: TextField): PopupFieldSnapshot {
  const type = field instanceof HTMLInputElement ? typeOf(field) || "text" : "text";
  const attribute = (name: string) => field.getAttribute(name) || undefined;

  return {
    id: Date.now(),
    label: fieldLabelFor(field).replace(/\s+/g, " "),
    value: field.value,
    placeholder: field.placeholder,
    // Whoever has begun to type in the field itself goes on.
    isReplaced:
      isSelectedWhole(field) ||
      (isTypedOver(field) && (field !== document.activeElement || String(getSelection()) !== "")),
    inputType: type === "number" ? "text" : type,
    inputMode: field.inputMode || attribute("inputmode") || (type === "number" ? "decimal" : undefined),
    multiline: field instanceof HTMLTextAreaElement,
    maxLength: field.maxLength > 0 ? field.maxLength : undefined,
    min: attribute("min"),
    max: attribute("max"),
    step: attribute("step"),
  };
}
