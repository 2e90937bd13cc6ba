import { Settings } from "lucide-react";
import { MODULE_SETTINGS_RIGHTS } from "@/core/permissions/moduleSettings";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";

export type ModuleSettingsSection = keyof typeof MODULE_SETTINGS_RIGHTS;

/** Offered to whom it leads somewhere. */
export function ModuleSettingsLink({ section }: { section: ModuleSettingsSection }) {
  const { can } = usePermissions();
  if (!MODULE_SETTINGS_RIGHTS[section].some(can)) return null;
  const label = tr("Réglages du module");

  return (
    <a
      href={`#/settings?section=${section}`}
      aria-label={label}
      title={label}
      className="touch-target focus-halo relative inline-flex size-10 shrink-0 items-center justify-center rounded-md border border-border text-muted transition-colors can-hover:bg-surface-2 can-hover:text-main"
    >
      <Settings aria-hidden size={18} />
    </a>
  );
}
