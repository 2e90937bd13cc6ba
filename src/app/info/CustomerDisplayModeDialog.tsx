import { type LucideIcon, MonitorCheck, Pointer } from "lucide-react";
import type { CustomerDisplayMode } from "@/core/display/displayMessages";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame } from "@/ui/dialogs";
import { CloseButton, cn, ds } from "@/ui/kit";

interface ModeCard {
  mode: CustomerDisplayMode;
  icon: LucideIcon;
  title: string;
  description: string;
}

const modeCards = (): ModeCard[] => [
  {
    mode: "display",
    icon: MonitorCheck,
    title: tr("Affichage"),
    description: tr(
      "Le client suit sa commande en direct et répond à l'encaissement (fidélité, validation, pourboire).",
    ),
  },
  {
    mode: "interactive",
    icon: Pointer,
    title: tr("Interactif"),
    description: tr("Le client parcourt aussi la carte et ajoute ses articles au panier, en même temps que vous."),
  },
];

interface CustomerDisplayModeDialogProps {
  current: CustomerDisplayMode;
  onChoose: (mode: CustomerDisplayMode) => void;
  onClose: () => void;
}

export function CustomerDisplayModeDialog({ current, onChoose, onClose }: CustomerDisplayModeDialogProps) {
  return (
    <DialogFrame label={tr("Écran client")} maxWidth="max-w-xl" onDismiss={onClose}>
      <DialogBody>
        <div className="flex items-start gap-3">
          <div className="min-w-0 flex-1">
            <h2 className={ds.text.dialogTitle}>{tr("Écran client")}</h2>
            <p className="mt-1 text-sm text-muted">{tr("Choisissez comment le client utilise le 2e écran.")}</p>
          </div>
          <CloseButton onClick={onClose} className="-me-2 -mt-2" />
        </div>
        <div className="mt-5 grid gap-3 sm:grid-cols-2">
          {modeCards().map(({ mode, icon: Icon, title, description }) => (
            <button
              key={mode}
              type="button"
              onClick={() => onChoose(mode)}
              className={cn(
                "focus-halo flex flex-col items-start gap-2 rounded-lg border p-4 text-start transition-colors",
                mode === current ? "border-action-text bg-action/10" : "border-border can-hover:bg-surface-2",
              )}
            >
              <Icon aria-hidden size={28} className="text-action-text" />
              <span className="flex flex-wrap items-center gap-2 font-display text-base font-semibold text-main">
                {title}
                {mode === current && (
                  <span className={cn(ds.badge.base, ds.badge.action, "font-sans")}>{tr("Dernier utilisé")}</span>
                )}
              </span>
              <span className="text-sm leading-relaxed text-muted">{description}</span>
            </button>
          ))}
        </div>
      </DialogBody>
    </DialogFrame>
  );
}
