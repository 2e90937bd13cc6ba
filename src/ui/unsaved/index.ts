export { UnsavedChangesDialog } from "./UnsavedChangesDialog";
export { guardedNavigate, type UnsavedAnswer, type UnsavedGuard, unsavedChangesStore } from "./unsavedChangesStore";
export { useUnsavedGuard } from "./useUnsavedGuard";
