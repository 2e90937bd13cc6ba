export { replaceTypedOver } from "./typedOver";
export { acceptDecimalComma, deleteBackward, insertText } from "./fieldEdits";
export { createBarcodeDetector, isEditableTarget } from "./barcodeDetector";
export { createHandTyping, keepScansOut } from "./scans";
export { keepAim, keepStrayPressesOut } from "./strayPresses";
export { useHandTyping } from "./useHandTyping";
export { usePopupFieldEditor } from "./usePopupFieldEditor";
export { VirtualKeyboard } from "./VirtualKeyboard";
export { isKeyboardShown, virtualKeyboardStore } from "./virtualKeyboardStore";
