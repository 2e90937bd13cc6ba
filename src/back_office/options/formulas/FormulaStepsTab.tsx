import { Plus } from "lucide-react";
import { tr } from "@/i18n";
import type { FormulaGroup } from "@/pricing/formulaEngine";
import { cn, ds, POSButton } from "@/ui/kit";
import type { MenuCatalogue } from "../shared/catalogueTree";
import { type FormulaPartProps, newGroup, summarizeFormula } from "./formulaForm";
import { FormulaStepCard } from "./FormulaStepCard";
import { FormulaTillPreview } from "./FormulaTillPreview";

interface FormulaStepsTabProps extends FormulaPartProps {
  catalogue: MenuCatalogue;
  showsErrors: boolean;
  /** -1 for none. */
  openStep: number;
  onOpenStep: (index: number) => void;
}

const MAX_GROUPS = 10;

const additions = (kind: FormulaPartProps["draft"]["kind"]): Array<[label: string, make: () => FormulaGroup]> => {
  if (kind === "FIXED_PRICE") return [[tr("Ajouter une étape"), () => newGroup("COMPONENT", "")]];
  if (kind === "BUY_X_GET_Y") return [];

  return [
    [tr("Groupe acheté"), () => newGroup("TRIGGER", tr("Acheté"))],
    [tr("Groupe remisé"), () => newGroup("TARGET", tr("Remisé"))],
  ];
};

export function FormulaStepsTab({ draft, set, catalogue, showsErrors, openStep, onOpenStep }: FormulaStepsTabProps) {
  const { kind, groups } = draft;
  const isFixed = kind === "FIXED_PRICE";
  const setGroups = (next: FormulaGroup[]) => set({ groups: next });

  const roleLabel = ({ role }: FormulaGroup) => {
    if (kind !== "PERCENT") return undefined;
    return role === "TARGET" ? tr("Remisé") : tr("Acheté");
  };

  const move = (index: number, by: number) => {
    const next = [...groups];
    const [moved] = next.splice(index, 1);
    if (moved) next.splice(index + by, 0, moved);
    setGroups(next);
    if (openStep === index) onOpenStep(index + by);
  };

  return (
    <div className="grid gap-5 lg:grid-cols-[minmax(0,1fr)_18rem]">
      <div className="flex min-w-0 flex-col gap-3">
        <p className="text-sm text-muted">
          {isFixed
            ? tr(
                "À la caisse, toucher la tuile ouvre ces étapes une par une. Taper les mêmes articles séparément applique aussi le prix de la formule.",
              )
            : tr("Ce qui doit être acheté, et ce qui est remisé.")}
        </p>
        {isFixed && (
          <p className="text-sm text-muted">
            {tr(
              "Avec une formule à 2 plats et une autre à 3, une table peut payer plus que ses clients chacun de leur côté. Une seule formule l’évite : le plat obligatoire, l’entrée et le dessert facultatifs avec leur supplément. Un plat seul prend alors aussi le prix de la formule.",
            )}
          </p>
        )}
        {kind === "BUY_X_GET_Y" && (
          <p className="text-sm text-muted">
            {tr("L’article remisé est le moins cher. Ses options, comme la taille d’une pinte, restent à payer.")}
          </p>
        )}
        {groups.map((group, index) => (
          <FormulaStepCard
            // A step has no name of its own to go by: its place is what it is.
            key={index}
            group={group}
            index={index}
            count={groups.length}
            catalogue={catalogue}
            roleLabel={roleLabel(group)}
            canBeOptional={isFixed}
            canRemove={kind !== "BUY_X_GET_Y" && groups.length > 1}
            hasQuantity={kind !== "BUY_X_GET_Y"}
            showsErrors={showsErrors}
            isOpen={openStep === index}
            onToggle={() => onOpenStep(openStep === index ? -1 : index)}
            onChange={(changed) => setGroups(groups.map((other, place) => (place === index ? changed : other)))}
            onRemove={() => {
              setGroups(groups.filter((_, place) => place !== index));
              onOpenStep(-1);
            }}
            onMove={(by) => move(index, by)}
          />
        ))}
        {groups.length < MAX_GROUPS && (
          <div className="flex flex-wrap gap-2">
            {additions(kind).map(([label, make]) => (
              <POSButton
                key={label}
                variant="secondary"
                size="sm"
                onClick={() => {
                  setGroups([...groups, make()]);
                  onOpenStep(groups.length);
                }}
                className="px-4"
              >
                <Plus aria-hidden size={16} />
                {label}
              </POSButton>
            ))}
          </div>
        )}
      </div>
      {isFixed ? (
        <FormulaTillPreview draft={draft} catalogue={catalogue} step={Math.max(0, openStep)} onStep={onOpenStep} />
      ) : (
        <p className={cn(ds.panel, "h-fit p-4 text-sm font-semibold break-words")}>{summarizeFormula(draft)}</p>
      )}
    </div>
  );
}
