import { Check } from "lucide-react";
import { useState } from "react";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { applyTemplate } from "./applyTemplate";
import { type StarterMenuTemplate, STARTER_MENU_TEMPLATES } from "./starterMenuTemplates";

const productCount = ({ categories }: StarterMenuTemplate) =>
  categories.reduce((count, { products }) => count + products.length, 0);

/** It stands below the templates, where nobody would look for it. */
const show = (preview: HTMLElement | null) => preview?.scrollIntoView?.({ block: "nearest", behavior: "smooth" });

interface TemplatePickerModalProps {
  onClose: () => void;
  /** The template is on the menu. */
  onDone: () => void;
}

export function TemplatePickerModal({ onClose, onDone }: TemplatePickerModalProps) {
  const [chosenId, setChosenId] = useState<string>();
  /** What is being made; none while nothing is. */
  const [progress, setProgress] = useState<string>();
  const chosen = STARTER_MENU_TEMPLATES.find(({ id }) => id === chosenId);
  const isApplying = progress !== undefined;

  const apply = async () => {
    if (!chosen) return;
    setProgress("");

    try {
      const created = await applyTemplate(chosen, setProgress);
      toast(tr('Template "{{p0}}" applique — {{p1}} articles crees', { p0: chosen.name(), p1: created }), "success");
      onDone();
    } catch {
      toast(tr("Erreur lors de l'application du template"), "error");
    } finally {
      setProgress(undefined);
    }
  };

  return (
    <DialogFrame label={tr("Choisir un template")} maxWidth="max-w-2xl" onDismiss={onClose}>
      <DialogHeader onClose={onClose}>
        <div className="min-w-0 flex-1">
          <h2 className={ds.text.dialogTitle}>{tr("Choisir un template")}</h2>
          <p className="text-sm text-muted">{tr("Demarrez rapidement avec un menu pre-rempli")}</p>
        </div>
      </DialogHeader>
      <DialogBody>
        <div className="grid grid-cols-2 gap-2">
          {STARTER_MENU_TEMPLATES.map((template) => {
            const { id, name, description, icon: Icon, categories } = template;
            const isChosen = id === chosenId;

            return (
              <button
                key={id}
                type="button"
                aria-pressed={isChosen}
                disabled={isApplying}
                onClick={() => setChosenId(id)}
                className={cn(
                  "focus-halo relative flex flex-col items-start gap-1 rounded-md border p-3 text-start",
                  isChosen ? "border-action-text bg-action/12" : "border-border can-hover:bg-surface-2",
                )}
              >
                <Icon aria-hidden size={24} className={isChosen ? "text-action-text" : "text-muted"} />
                <span className="font-semibold">{name()}</span>
                <span className="text-sm text-muted">{description()}</span>
                <span className="text-xs text-muted">
                  {categories.length} {tr("categories ·")} {tr("{{p0}} articles", { p0: productCount(template) })}
                </span>
                {isChosen && <Check aria-hidden size={18} className="absolute end-3 top-3 text-action-text" />}
              </button>
            );
          })}
        </div>
        {chosen && (
          <section key={chosen.id} ref={show} aria-label={tr("Apercu")} className="mt-4 rounded-md bg-surface-2 p-4">
            <h3 className={cn(ds.text.sectionTitle, "mb-2")}>{tr("Apercu")}</h3>
            {chosen.categories.map(({ name, products }) => (
              <p key={name} className="mb-2 text-sm">
                <span className="block font-semibold">{name}</span>
                <span className="text-muted">{products.map((product) => product.name).join(", ")}</span>
              </p>
            ))}
          </section>
        )}
      </DialogBody>
      <footer className="flex shrink-0 flex-wrap items-center justify-between gap-2 border-t border-border px-5 py-3">
        <p role="status" className="min-w-0 flex-1 truncate text-sm text-muted">
          {progress}
        </p>
        <div className={ds.dialogActions}>
          <POSButton variant="secondary" disabled={isApplying} onClick={onClose}>
            {tr("Annuler")}
          </POSButton>
          <POSButton disabled={!chosen || isApplying} onClick={() => void apply()}>
            {isApplying ? tr("Application...") : tr("Appliquer le template")}
          </POSButton>
        </div>
      </footer>
    </DialogFrame>
  );
}
