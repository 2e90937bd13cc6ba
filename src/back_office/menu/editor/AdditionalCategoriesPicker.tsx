import { ChevronRight } from "lucide-react";
import { useState } from "react";
import type { AdminCategory } from "@/back_office/shared/catalogue/records";
import { toggledIn } from "@/core/lib/toggled";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { categoryOptions, indent } from "../../shared/catalogue/categoryOptions";
import type { ProductFormState } from "./productForm";

interface AdditionalCategoriesPickerProps {
  form: ProductFormState;
  onChange: (categoryIds: string[]) => void;
  categories: readonly AdminCategory[];
}

/** The further places where the same product is listed. */
export function AdditionalCategoriesPicker({ form, onChange, categories }: AdditionalCategoriesPickerProps) {
  const { categoryId, additionalCategoryIds } = form;
  const options = categoryOptions(categories);
  const extra = additionalCategoryIds.filter((id) => id !== categoryId);
  const ticked = new Set([categoryId, ...extra]);
  // Whatever is ticked can be seen when the form opens.
  const [expanded, setExpanded] = useState(
    () => new Set(options.filter(({ id }) => ticked.has(id)).flatMap(({ above }) => above.map(({ id }) => id))),
  );

  if (!categoryId || categories.length < 2) return null;

  const toggle = (id: string) =>
    onChange(ticked.has(id) ? additionalCategoryIds.filter((other) => other !== id) : [...additionalCategoryIds, id]);

  const expand = (id: string) => setExpanded(toggledIn(expanded, id));

  return (
    <div>
      <p className={cn(ds.form.label, "mb-1.5")}>
        {tr("Aussi visible dans")}
        {extra.length > 0 && ` · ${extra.length}`}
      </p>
      <div className="max-h-64 overflow-y-auto overscroll-contain rounded-md border border-border">
        {options
          .filter(({ above }) => above.every(({ id }) => expanded.has(id)))
          .map(({ id, name, depth, hasChildren }) => {
            const isMain = id === categoryId;

            return (
              <div key={id} style={indent(depth)} className={cn("flex items-center gap-1 pe-2", isMain && "dimmed")}>
                <label className="flex min-h-11 min-w-0 flex-1 items-center gap-3 text-sm">
                  <input
                    type="checkbox"
                    checked={ticked.has(id)}
                    disabled={isMain}
                    onChange={() => toggle(id)}
                    className="size-5 shrink-0 accent-action"
                  />
                  <span className="truncate">{name}</span>
                  {isMain && <span className={cn(ds.badge.base, ds.badge.neutral)}>{tr("Principale")}</span>}
                </label>
                {hasChildren && (
                  <button
                    type="button"
                    aria-expanded={expanded.has(id)}
                    aria-label={
                      expanded.has(id) ? tr("Replier {{p0}}", { p0: name }) : tr("Déplier {{p0}}", { p0: name })
                    }
                    onClick={() => expand(id)}
                    className={ds.iconButton}
                  >
                    <ChevronRight
                      aria-hidden
                      size={16}
                      className={cn("transition-transform", expanded.has(id) && "rotate-90")}
                    />
                  </button>
                )}
              </div>
            );
          })}
      </div>
      <p className="mt-1 text-sm text-muted">
        {tr(
          "Le même article, affiché à plusieurs endroits : un seul prix et un seul stock. Le bon cuisine suit la catégorie principale.",
        )}
      </p>
    </div>
  );
}
