export { DialogBody, DialogFrame, DialogHeader } from "./DialogFrame";
export { DialogLayer } from "./DialogLayer";
export { LazyDialog } from "./LazyDialog";
export { ModalShell } from "./ModalShell";
export { PromptDialog } from "./PromptDialog";
export { type Confirm, useConfirm } from "./useConfirm";
export { useFocusTrap } from "./useFocusTrap";
export { useOpeningFocus } from "./useOpeningFocus";
export { type Prompt, usePrompt } from "./usePrompt";
