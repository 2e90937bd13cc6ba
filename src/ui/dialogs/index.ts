export { ConfirmDialog, type ConfirmDialogProps, type ConfirmVariant } from "./ConfirmDialog";
export { DialogLayer, type DialogLayerProps } from "./DialogLayer";
export { LazyDialog } from "./LazyDialog";
export { ModalShell, type ModalShellProps } from "./ModalShell";
export { PromptDialog, type PromptDialogProps, type PromptField, type PromptValues } from "./PromptDialog";
export { type Confirm, type ConfirmLabels, useConfirm } from "./useConfirm";
export { useFocusTrap } from "./useFocusTrap";
export { useOpeningFocus } from "./useOpeningFocus";
export { type Prompt, usePrompt } from "./usePrompt";
