import { StickySaveBar } from "../kit/StickySaveBar";
import { useUnsavedGuard } from "../unsaved";
import type { SettingsDraft } from "./useSettingsDraft";

interface SettingsSaveBarProps {
  /** Everything that this bar saves together. */
  drafts: ReadonlyArray<Pick<SettingsDraft<never>, "isDirty" | "isSaving" | "save" | "discard">>;
}

/** Saves or drops what was edited, and asks before somebody leaves without either. */
export function SettingsSaveBar({ drafts }: SettingsSaveBarProps) {
  const dirty = drafts.some(({ isDirty }) => isDirty);
  const saving = drafts.some(({ isSaving }) => isSaving);
  const save = async () => (await Promise.all(drafts.map((draft) => draft.save()))).every(Boolean);
  const discard = () => drafts.forEach((draft) => draft.discard());
  useUnsavedGuard(dirty, save, discard);
  return <StickySaveBar dirty={dirty} saving={saving} onSave={() => void save()} onReset={discard} />;
}
