import { CircleCheck, LoaderCircle, TriangleAlert } from "lucide-react";
import { useState } from "react";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { ProgressBar } from "@/back_office/shared/ProgressBar";
import { TRANSLATION_LANGUAGES } from "@/back_office/shared/TranslationFields";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { cn, ds, LanguageFlag, POSButton } from "@/ui/kit";
import { translateCatalogue, translationWork, type TranslationProgress } from "./translateCatalogue";

interface BulkTranslateModalProps {
  products: readonly AdminProduct[];
  categories: readonly AdminCategory[];
  onClose: () => void;
  /** Some records changed. */
  onCompleted: () => void;
}

function ProgressBlock({
  progress: { done, total, errors },
  isBusy,
}: {
  progress: TranslationProgress;
  isBusy: boolean;
}) {
  const Icon = errors > 0 ? TriangleAlert : CircleCheck;
  const message =
    errors > 0
      ? tr("{{p0}} traduit(s), {{p1}} echec(s).", { p0: done, p1: errors })
      : tr("{{p0}} item(s) traduit(s) avec succes.", { p0: done });

  return (
    <div role="status" className="rounded-md bg-surface-2 p-3 text-sm">
      <p className="flex items-center gap-2 font-semibold tabular-nums">
        {tr("{{p0}}/{{p1}} traduits", { p0: done, p1: total })}
        {errors > 0 && (
          <span className="text-error">
            ({errors} {tr("erreur(s))")}
          </span>
        )}
        {isBusy && <LoaderCircle aria-hidden size={16} className="animate-spin" />}
      </p>
      <ProgressBar label={tr("Traductions")} value={done} max={total} className="my-2" />
      {!isBusy && (
        <p className={cn("flex items-center gap-2", errors > 0 ? "text-warning" : "text-success")}>
          <Icon aria-hidden size={16} />
          {message}
        </p>
      )}
    </div>
  );
}

/** Names and descriptions in other languages, for the whole menu at once. */
export function BulkTranslateModal({ products, categories, onClose, onCompleted }: BulkTranslateModalProps) {
  const [languages, setLanguages] = useState<readonly string[]>(["en"]);
  const [takesProducts, setTakesProducts] = useState(true);
  const [takesCategories, setTakesCategories] = useState(true);
  const [onlyMissing, setOnlyMissing] = useState(true);
  const [isBusy, setBusy] = useState(false);
  const [progress, setProgress] = useState<TranslationProgress>();
  const work = translationWork({
    languages,
    products: takesProducts ? products : [],
    categories: takesCategories ? categories : [],
    onlyMissing,
  });
  const isFinished = !isBusy && (progress?.done ?? 0) > 0;

  const run = async () => {
    setBusy(true);
    setProgress({ done: 0, total: work.length, errors: 0 });
    const result = await translateCatalogue({
      work,
      languages,
      onlyMissing,
      onProgress: setProgress,
      onBatchFailed: (batch, error) =>
        toast(tr("Batch {{p0}} : {{p1}}", { p0: batch, p1: apiErrorMessage(error, tr("Erreur")) }), "error"),
    });

    setBusy(false);
    if (result.done > 0) onCompleted();
  };

  const box = (label: string, checked: boolean, onChange: (checked: boolean) => void) => (
    <label className="flex min-h-11 items-center gap-3 text-sm">
      <input
        type="checkbox"
        checked={checked}
        disabled={isBusy}
        onChange={(event) => onChange(event.target.checked)}
        className="size-5 accent-action"
      />
      {label}
    </label>
  );

  return (
    <DialogFrame label={tr("Traduction IA en masse")}>
      <DialogHeader {...(isBusy ? {} : { onClose })}>{tr("Traduction IA en masse")}</DialogHeader>
      <DialogBody className="flex flex-col gap-4">
        <p className="text-sm text-muted">
          {tr(
            'Traduit les noms et descriptions vers les langues choisies. Les traductions existantes ne sont PAS ecrasees (sauf si "Tout retraduire" coche). Le francais reste la source.',
          )}
        </p>
        <div role="group" aria-label={tr("Langues cibles")}>
          <p className={cn(ds.form.label, "mb-1.5")}>{tr("Langues cibles")}</p>
          <div className="flex flex-wrap gap-2">
            {TRANSLATION_LANGUAGES.map(({ code, label }) => {
              const isChosen = languages.includes(code);

              return (
                <button
                  key={code}
                  type="button"
                  aria-pressed={isChosen}
                  disabled={isBusy}
                  onClick={() =>
                    setLanguages(isChosen ? languages.filter((other) => other !== code) : [...languages, code])
                  }
                  className={cn(
                    "focus-halo flex h-11 items-center gap-2 rounded-md border px-3 text-sm font-semibold disabled:opacity-50",
                    isChosen ? "border-action-text bg-action/12 text-action-text" : "border-border text-muted",
                  )}
                >
                  <LanguageFlag code={code} />
                  {label()}
                </button>
              );
            })}
          </div>
        </div>
        <div role="group" aria-label={tr("Cibles")}>
          <p className={ds.form.label}>{tr("Cibles")}</p>
          {box(`${tr("Articles (")}${products.length})`, takesProducts, setTakesProducts)}
          {box(`${tr("Categories (")}${categories.length})`, takesCategories, setTakesCategories)}
          {box(tr("Seulement les items manquants pour ces langues"), onlyMissing, setOnlyMissing)}
        </div>
        <p className="text-sm">
          <strong className="tabular-nums">{work.length}</strong> {tr("item(s) a traduire (")}
          {languages.length} {tr("langue(s) chacun).")}
        </p>
        {progress && <ProgressBlock progress={progress} isBusy={isBusy} />}
      </DialogBody>
      <footer className={cn(ds.dialogActions, "shrink-0 border-t border-border px-5 py-3")}>
        <POSButton variant="secondary" disabled={isBusy} onClick={onClose}>
          {isFinished ? tr("Fermer") : tr("Annuler")}
        </POSButton>
        {!isFinished && (
          <POSButton disabled={isBusy || languages.length === 0 || work.length === 0} onClick={() => void run()}>
            {isBusy && <LoaderCircle aria-hidden size={18} className="animate-spin" />}
            {tr("Lancer la traduction")}
          </POSButton>
        )}
      </footer>
    </DialogFrame>
  );
}
