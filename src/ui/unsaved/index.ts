export { UnsavedChangesDialog } from "./UnsavedChangesDialog";
export { guardedNavigate, STILL_SAVING, unsavedChangesStore } from "./unsavedChangesStore";
export { useUnsavedGuard } from "./useUnsavedGuard";
