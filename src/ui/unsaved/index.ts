export { UnsavedChangesDialog } from "./UnsavedChangesDialog";
export { guardedNavigate, STILL_SAVING, stillSaving, unsavedChangesStore } from "./unsavedChangesStore";
export { useUnsavedGuard } from "./useUnsavedGuard";
