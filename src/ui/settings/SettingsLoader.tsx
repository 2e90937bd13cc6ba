import type { ReactNode } from "react";
import { tr } from "@/i18n";
import { SettingsRow, SettingsSection } from "./SettingsRow";

interface SettingsLoaderProps<T> {
  /** A draft, or whatever else was read for the section. */
  of: { values: T | undefined; error: unknown; reload: () => void };
  title?: string;
  /** What could not be read, in place of "Impossible de charger les réglages". */
  failure?: string;
  children: (values: T) => ReactNode;
}

/**
 * The rows of a section once its values are known. Without them there is nothing to edit, so nothing can be saved back.
 */
export function SettingsLoader<T>({ of: { values, error, reload }, title, failure, children }: SettingsLoaderProps<T>) {
  if (values !== undefined) return children(values);

  return (
    <SettingsSection title={title}>
      {error ? (
        <>
          <SettingsRow
            tone="danger"
            label={failure ?? tr("Impossible de charger les réglages")}
            description={tr("Vérifie la connexion au serveur puis réessaie.")}
          />
          <SettingsRow label={tr("Réessayer")} onClick={reload} />
        </>
      ) : (
        <div role="status" aria-label={tr("Chargement")} className="flex min-h-[50px] items-center px-4">
          <span className="h-3.5 w-40 animate-pulse rounded-sm bg-surface-2 motion-reduce:animate-none" />
        </div>
      )}
    </SettingsSection>
  );
}
