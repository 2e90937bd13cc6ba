import { Check, ImageOff } from "lucide-react";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { formatAmount, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import type { MenuCatalogue } from "../shared/catalogueTree";
import { type FormulaDraft } from "./formulaForm";
import { productsOfGroup } from "./groupArticles";

interface FormulaTillPreviewProps {
  draft: FormulaDraft;
  catalogue: MenuCatalogue;
  step: number;
  onStep: (index: number) => void;
}

const SHOWN_ARTICLES = 6;

/** What the till will show of a set: its tile, and its steps one by one. */
export function FormulaTillPreview({ draft, catalogue, step, onStep }: FormulaTillPreviewProps) {
  const { name, price, groups, categoryId } = draft;
  const group = groups[step];
  const amount = formatAmount(price);
  const image = resolveApiImageUrl(draft.image);
  const products = group ? productsOfGroup(group, catalogue) : [];
  const stepName = (index: number) => groups[index]?.name.trim() || tr("Étape {{p0}}", { p0: index + 1 });

  return (
    <section aria-label={tr("Aperçu caisse")} className={cn(ds.surface.inset, "flex h-fit flex-col gap-3 p-4")}>
      <h4 className={ds.text.eyebrow}>{tr("Aperçu caisse")}</h4>
      <div className={cn(ds.card, "flex w-40 flex-col overflow-hidden")}>
        {image ? (
          <img src={image} alt="" className="h-20 w-full bg-white object-cover" />
        ) : (
          <span className="flex h-20 items-center justify-center bg-surface-2 text-light">
            <ImageOff aria-hidden size={24} />
          </span>
        )}
        <span className="flex flex-col items-start gap-1 p-2 text-sm">
          <span className="line-clamp-2 break-words font-semibold">{name.trim() || tr("Nom de la formule")}</span>
          <span className="tabular-nums">{amount}</span>
          <span className={cn(ds.badge.base, ds.badge.action, "py-0.5")}>{tr("Formule")}</span>
        </span>
      </div>
      {!categoryId && (
        <p className="text-sm text-warning">
          {tr(
            "Choisissez une catégorie : sans elle, la tuile n’apparaît pas à la caisse (la formule s’applique quand même aux articles tapés).",
          )}
        </p>
      )}
      <div className="flex flex-wrap gap-1.5">
        {groups.map((_, index) => (
          <button
            key={index}
            type="button"
            aria-current={index === step ? "step" : undefined}
            onClick={() => onStep(index)}
            className={cn(
              "focus-halo flex min-h-9 items-center gap-1.5 rounded-md border px-2 text-start text-xs font-semibold",
              index === step ? "border-action-text text-action-text" : "border-border text-muted",
            )}
          >
            {index < step ? <Check aria-hidden size={12} /> : <span className="tabular-nums">{index + 1}</span>}
            <span className="break-words">{stepName(index)}</span>
          </button>
        ))}
      </div>
      {group && (
        <div className="text-sm">
          <p className="font-semibold">
            {group.quantity > 1
              ? tr("Choisissez {{p0}} articles", { p0: group.quantity })
              : tr("Choisissez un article")}
            {group.optional && (
              <span className="font-normal text-muted">
                {" "}
                {tr("facultatif, +{{p0}}", { p0: formatAmount(group.addOnPrice) })}
              </span>
            )}
          </p>
          {products.length === 0 ? (
            <p className="text-error">{tr("Aucun article : le serveur ne pourra rien choisir.")}</p>
          ) : (
            <ul className="mt-1 text-muted">
              {products.slice(0, SHOWN_ARTICLES).map((product) => (
                <li key={product.id}>{product.name}</li>
              ))}
              {products.length > SHOWN_ARTICLES && (
                <li>{tr("+ {{p0}} autres", { p0: products.length - SHOWN_ARTICLES })}</li>
              )}
            </ul>
          )}
        </div>
      )}
      <span
        aria-hidden
        className="rounded-md bg-action px-3 py-2.5 text-center text-sm font-semibold text-action-foreground"
      >
        {step < groups.length - 1 ? tr("Suivant") : tr("Ajouter au panier · {{p0}}", { p0: amount })}
      </span>
    </section>
  );
}
