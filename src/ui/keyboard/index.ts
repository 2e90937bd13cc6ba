export { acceptDecimalComma, deleteBackward, editFocusedField, type FieldEdit, insertText, pressEnter } from "./fieldEdits";
export { fieldLabelFor, isEditableField, isKeyboardTrackedField, isPopupEligibleField, isTouchEditingDevice, type PopupFieldSnapshot, snapshotField, writeFieldValue } from "./fields";
export { findScrollParent, scrollFocusedFieldIntoView, setKeyboardInset } from "./keyboardInset";
export { KEYBOARD_ACCENT_KEYS, KEYBOARD_LETTER_ROWS, KEYBOARD_SYMBOL_ROWS } from "./keyLayouts";
export { usePopupFieldEditor } from "./usePopupFieldEditor";
export { VirtualKeyboard } from "./VirtualKeyboard";
export { virtualKeyboardStore } from "./virtualKeyboardStore";
