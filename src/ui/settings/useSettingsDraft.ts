import { useEffect, useState, useSyncExternalStore } from "react";
import { useLoaded } from "../page/useLoaded";
import { changedFields, createSettingsDraft, type SavedValues, type SettingsSource } from "./settingsDraft";

export interface SettingsDraft<T extends object> {
  /** What the server has with the edits laid over it; undefined until it was read. */
  values: T | undefined;
  error: unknown;
  isLoading: boolean;
  reload: () => void;
  isDirty: boolean;
  isSaving: boolean;
  /** Waits for `save`. */
  edit: (patch: Partial<T>) => void;
  /** Saved at once, and taken back when the server refuses. */
  apply: (patch: Partial<T>) => Promise<boolean>;
  save: () => Promise<boolean>;
  discard: () => void;
}

type Edits<T extends object> = Omit<SettingsDraft<T>, "error" | "isLoading" | "reload">;

/** What is edited of settings that somebody else has read, such as a store that the whole till goes by. */
export function useDraftOf<T extends object>(
  value: T | undefined,
  saved: SavedValues<T>,
  source: Omit<SettingsSource<T>, "load">,
): Edits<T> {
  const [draft] = useState(() => createSettingsDraft<T>(saved, source));
  useEffect(() => draft.setSource(source));
  const { edits, isSaving } = useSyncExternalStore(draft.subscribe, draft.getState);
  const changes = changedFields(value, edits);

  return {
    values: value && { ...value, ...changes },
    isDirty: Object.keys(changes).length > 0,
    isSaving,
    edit: draft.edit,
    apply: draft.apply,
    save: draft.save,
    discard: draft.discard,
  };
}

/**
 * Reads a settings section and keeps what is edited of it. `name` says whose settings they are: another name reads
 * again.
 */
export function useSettingsDraft<T extends object>(name: string, source: SettingsSource<T>): SettingsDraft<T> {
  const { value, error, isLoading, reload, peek, change } = useLoaded(name, source.load);
  return { ...useDraftOf(value, { get: peek, change }, source), error, isLoading, reload };
}
