export { UnsavedChangesDialog } from "./UnsavedChangesDialog";
export { guardedNavigate, unsavedChangesStore } from "./unsavedChangesStore";
export { useUnsavedGuard } from "./useUnsavedGuard";
