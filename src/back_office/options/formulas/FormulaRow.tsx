import { Clock, Pencil, Trash2 } from "lucide-react";
import { tr } from "@/i18n";
import type { Formula } from "@/pricing/formulaEngine";
import { cn, ds, ToggleSwitch } from "@/ui/kit";
import { type CategoryOption, categoryLabel } from "../shared/catalogueTree";
import { RowPicture } from "../shared/RowPicture";
import { FORMULA_KIND_LABELS, formatTimeWindow, summarizeFormula } from "./formulaForm";
import { KIND_ICONS } from "./kindIcons";

interface FormulaRowProps {
  formula: Formula;
  categories: readonly CategoryOption[];
  isBusy: boolean;
  onToggle: () => void;
  onEdit: () => void;
  onDelete: () => void;
}

function TilePlace({ formula, categories }: Pick<FormulaRowProps, "formula" | "categories">) {
  if (formula.kind !== "FIXED_PRICE") return null;
  const category = categories.find(({ id }) => id === formula.categoryId);

  return category ? (
    <span>{tr("Tuile dans {{p0}}", { p0: categoryLabel(category) })}</span>
  ) : (
    <span className="font-semibold text-warning">{tr("Pas de tuile à la caisse")}</span>
  );
}

export function FormulaRow({ formula, categories, isBusy, onToggle, onEdit, onDelete }: FormulaRowProps) {
  const { name, kind, active } = formula;
  const Icon = KIND_ICONS[kind];

  return (
    <li className={cn(ds.card, "flex flex-wrap items-center gap-x-3 gap-y-1 p-3")}>
      <div className={cn("flex min-w-0 flex-1 basis-56 items-center gap-3", !active && "dimmed")}>
        <RowPicture image={formula.image} icon={Icon} />
        <div className="min-w-0">
          <p className="break-words font-semibold">{name}</p>
          <p className="break-words text-sm">{summarizeFormula(formula)}</p>
          <p className="mt-0.5 flex flex-wrap items-center gap-x-3 gap-y-0.5 text-xs text-muted">
            <span className="flex items-center gap-1 tabular-nums">
              <Clock aria-hidden size={12} />
              {formatTimeWindow(formula)}
            </span>
            <span>{FORMULA_KIND_LABELS[kind]()}</span>
            <TilePlace formula={formula} categories={categories} />
            {formula.autoApply && <span>{tr("appliquée d’office")}</span>}
            {formula.stackable && <span>{tr("cumulable")}</span>}
          </p>
        </div>
      </div>
      <div className="ms-auto flex items-center gap-1">
        <ToggleSwitch
          checked={active}
          disabled={isBusy}
          onChange={onToggle}
          label={tr("Activer {{p0}}", { p0: name })}
        />
        <button
          type="button"
          aria-label={tr("Modifier {{p0}}", { p0: name })}
          title={tr("Modifier")}
          onClick={onEdit}
          className={ds.iconButton}
        >
          <Pencil aria-hidden size={18} />
        </button>
        <button
          type="button"
          aria-label={tr("Supprimer {{p0}}", { p0: name })}
          title={tr("Supprimer")}
          disabled={isBusy}
          onClick={onDelete}
          className={ds.iconButton}
        >
          <Trash2 aria-hidden size={18} />
        </button>
      </div>
    </li>
  );
}
