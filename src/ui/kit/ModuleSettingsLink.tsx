import { Settings } from "lucide-react";
import { tr } from "@/i18n";

export type ModuleSettingsSection = "ventes" | "fidelite" | "borne" | "menu" | "statistiques" | "equipe";

export function ModuleSettingsLink({ section }: { section: ModuleSettingsSection }) {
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
