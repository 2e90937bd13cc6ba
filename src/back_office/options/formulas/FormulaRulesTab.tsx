import { Plus, Ticket } from "lucide-react";
import { useMemo, useState } from "react";
import { useCatalogueLists } from "@/back_office/shared/catalogue/useCatalogueLists";
import { useAdminConfirm } from "@/back_office/shared/useAdminConfirm";
import { failedAnswer } from "@/core/http/failures";
import { withStart } from "@/core/lib/edits";
import { toast } from "@/core/notify/notifStore";
import { dateLocale, tr } from "@/i18n";
import type { Formula, FormulaKind } from "@/pricing/formulaEngine";
import { cn, ds, EmptyState, PageBody, POSButton } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import { useLoaded } from "@/ui/page/useLoaded";
import { CatalogueReady } from "../shared/CatalogueReady";
import { menuCatalogue } from "../shared/catalogueTree";
import { useCreateOnce } from "../shared/createOnce";
import { FormulaEditor } from "./FormulaEditor";
import { FORMULA_DEFAULTS, FORMULA_KIND_LABELS, type FormulaDraft, normalizeFormulaPayload } from "./formulaForm";
import { FormulaRow } from "./FormulaRow";
import { changeFormula, colleaguesSteps, deleteFormula, fetchFormulas, FORMULAS_PATH, switchFormula } from "./formulas";
import { KIND_ICONS } from "./kindIcons";

const steps = () => [
  [tr("Créez la formule"), tr("Nom, prix, photo et la catégorie où sa tuile apparaît à la caisse.")],
  [
    tr("Ajoutez une étape par choix"),
    tr("« Choisissez votre breakfast », « votre boisson »… avec les articles proposés."),
  ],
  [
    tr("Vendez-la"),
    tr(
      "Le serveur touche la tuile et choisit étape par étape. Les articles tapés séparément prennent aussi le prix de la formule.",
    ),
  ],
];

const Guide = () => (
  <section aria-label={tr("Comment ça marche")} className={cn(ds.panel, "p-4")}>
    <h3 className={cn(ds.text.sectionTitle, "mb-2")}>{tr("Comment ça marche")}</h3>
    <ol className="grid gap-3 md:grid-cols-3">
      {steps().map(([title, line], index) => (
        <li key={title} className="flex gap-2.5">
          <span
            aria-hidden
            className="flex size-7 shrink-0 items-center justify-center rounded-full bg-action/12 text-sm font-bold text-action-text"
          >
            {index + 1}
          </span>
          <span className="text-sm">
            <span className="block font-semibold">{title}</span>
            <span className="text-muted">{line}</span>
          </span>
        </li>
      ))}
    </ol>
  </section>
);

/**
 * Active ones first, then by name. What was switched here counts as before: another formula would come under the finger
 * that switches it back.
 */
function inOrder(formulas: readonly Formula[], activeBefore: ReadonlyMap<string, boolean>): Formula[] {
  const isFirst = ({ id, active }: Formula) => Number(activeBefore.get(id) ?? active);
  return [...formulas].sort((a, b) => isFirst(b) - isFirst(a) || a.name.localeCompare(b.name, dateLocale()));
}

interface Target {
  /** None for a new formula. */
  id?: string;
  draft: FormulaDraft;
  /** The steps that are to be replaced: the draft's own, or those of a colleague that the person has been told of. */
  steps?: FormulaDraft["groups"];
}

/** The deals that the till applies to the articles of an order. */
export function FormulaRulesTab() {
  const formulas = useLoaded("formulas", fetchFormulas);
  const lists = useCatalogueLists(tr("Erreur de chargement"));
  const { products, categories } = lists;
  const isReady = lists.status === "ready";
  const catalogue = useMemo(() => menuCatalogue(products, categories), [products, categories]);
  const { confirm, dialog } = useAdminConfirm();
  const createOnce = useCreateOnce(FORMULAS_PATH, fetchFormulas);
  const [target, setTarget] = useState<Target>();
  /** The formulas that are being written, "" for a new one: the others can be switched meanwhile. */
  const [busy, setBusy] = useState<readonly string[]>([]);
  const [activeBefore, setActiveBefore] = useState<ReadonlyMap<string, boolean>>(new Map());

  const write = async (
    id: string,
    work: () => Promise<unknown>,
    success: string | undefined,
    failure: (error: unknown) => string,
  ): Promise<boolean> => {
    setBusy((known) => [...known, id]);

    try {
      await work();
      if (success) toast(success, "success");
      return true;
    } catch (error) {
      toast(failure(error), "error");
      return false;
    } finally {
      setBusy((known) => known.filter((other) => other !== id));
      formulas.reload();
    }
  };

  const notSaved = () => tr("Formule non enregistrée");

  const save = async (draft: FormulaDraft): Promise<boolean> => {
    if (!target) return false;

    const { id, draft: loaded, steps = loaded.groups } = target;
    const body = normalizeFormulaPayload(draft);
    const isSaved = await write(
      id ?? "",
      () => (id ? changeFormula(id, withStart(body, { ...loaded, groups: steps })) : createOnce(body)),
      id ? tr("Formule modifiée") : tr("Formule créée"),
      (error) => {
        const theirs = colleaguesSteps(error);
        if (theirs) setTarget({ ...target, steps: theirs });
        const { message } = failedAnswer(error).body;
        return typeof message === "string" && message ? message : notSaved();
      },
    );

    if (isSaved) setTarget(undefined);
    return isSaved;
  };

  const remove = async ({ id, name }: Formula) => {
    if (!(await confirm(tr("Supprimer la formule"), tr("Supprimer « {{p0}} » ?", { p0: name }), "danger"))) return;
    await write(
      id,
      () => deleteFormula(id),
      tr("Formule supprimée"),
      () => tr("Suppression impossible"),
    );
  };

  const toggle = (formula: Formula) => {
    setActiveBefore((known) => (known.has(formula.id) ? known : new Map(known).set(formula.id, formula.active)));
    void write(formula.id, () => switchFormula(formula), undefined, notSaved);
  };

  const edit = ({ id, ...draft }: Formula) => setTarget({ id, draft });
  const create = (kind: FormulaKind) => setTarget({ draft: FORMULA_DEFAULTS(kind) });

  return (
    <PageBody>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <div className="min-w-0">
          <h2 className={cn(ds.text.dialogTitle, "flex items-center gap-2")}>
            <Ticket aria-hidden size={20} />
            {tr("Formules")}
          </h2>
          <p className="text-sm text-muted">
            {tr("Un menu à prix fixe vendu en étapes : le client choisit un article par étape.")}
          </p>
        </div>
        <div className="flex flex-wrap gap-2">
          <POSButton
            variant="action"
            size="sm"
            disabled={!isReady}
            onClick={() => create("FIXED_PRICE")}
            className="px-4"
          >
            <Plus aria-hidden size={18} />
            {tr("Nouvelle formule")}
          </POSButton>
          {(["BUY_X_GET_Y", "PERCENT"] as const).map((kind) => {
            const Icon = KIND_ICONS[kind];

            return (
              <POSButton
                key={kind}
                variant="secondary"
                size="sm"
                disabled={!isReady}
                onClick={() => create(kind)}
                className="px-4"
              >
                <Icon aria-hidden size={16} />
                {FORMULA_KIND_LABELS[kind]()}
              </POSButton>
            );
          })}
        </div>
      </div>
      <Guide />
      <CatalogueReady lists={lists}>
        <LoadedList
          of={formulas}
          failure={tr("Formules indisponibles")}
          empty={
            <EmptyState
              icon={<Ticket size={40} />}
              title={tr("Aucune formule pour l’instant")}
              description={tr("Exemple : Breakfast + Coffee ou Tea + Juice = 59, de 9:00 à 14:00.")}
            />
          }
        >
          {(list) => (
            <ul className="flex flex-col gap-2">
              {inOrder(list, activeBefore).map((formula) => (
                <FormulaRow
                  key={formula.id}
                  formula={formula}
                  categories={catalogue.categories}
                  isBusy={busy.includes(formula.id)}
                  onToggle={() => toggle(formula)}
                  onEdit={() => edit(formula)}
                  onDelete={() => void remove(formula)}
                />
              ))}
            </ul>
          )}
        </LoadedList>
      </CatalogueReady>
      {target && (
        <FormulaEditor
          initialDraft={target.draft}
          isNew={!target.id}
          catalogue={catalogue}
          isSaving={busy.includes(target.id ?? "")}
          onSave={save}
          onClose={() => setTarget(undefined)}
        />
      )}
      {dialog}
    </PageBody>
  );
}
