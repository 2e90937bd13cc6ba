export { UnsavedChangesDialog } from "./UnsavedChangesDialog";
export { guardedNavigate, mayLeave, unsavedChangesStore } from "./unsavedChangesStore";
export { useUnsavedGuard } from "./useUnsavedGuard";
