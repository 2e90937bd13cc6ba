import { isRecord } from "@/core/lib/json";
import type { OptionGroup, Product } from "@/core/menu/menu";
import { tr } from "@/i18n";
import { isIngredientGroup, isOptionAvailable, type OptionSelectionMap } from "@/pricing/options";
import { effectivePriceOf } from "@/pricing/productPrice";

export interface PreviewOption {
  id: string;
  name: string;
  price: number;
  selected: boolean;
  image?: string;
}

export interface PreviewGroup {
  id: string;
  name: string;
  /** Everything is in by default and is taken out by a touch. */
  ingredient: boolean;
  required: boolean;
  hint: string;
  /** The group that the cashier is at. */
  active: boolean;
  options: PreviewOption[];
}

/** A product as the customer watches it: being composed, or presented with its details. */
export interface DisplayPreview {
  kind: "compose" | "info";
  name: string;
  basePrice: number;
  price: number;
  groups: PreviewGroup[];
  image?: string;
  description?: string;
  allergens?: string[];
}

const detailsOf = ({
  image,
  description,
  allergens,
}: Product): Pick<DisplayPreview, "image" | "description" | "allergens"> => ({
  ...(image ? { image } : {}),
  ...(description ? { description } : {}),
  ...(allergens.length > 0 ? { allergens } : {}),
});

function hintOf(group: OptionGroup, count: number): string {
  if (isIngredientGroup(group)) return tr("Touchez pour retirer");
  if (group.type === "SINGLE") return tr("1 choix");
  return group.maxSelect ? `${count}/${group.maxSelect}` : tr("{{p0}} choix", { p0: count });
}

function previewGroup(group: OptionGroup, selected: OptionSelectionMap, isActive: boolean): PreviewGroup {
  const chosen = selected[group.id] ?? [];
  const ingredient = isIngredientGroup(group);

  return {
    id: group.id,
    name: group.name,
    ingredient,
    required: !ingredient && group.minSelect > 0,
    hint: hintOf(group, chosen.length),
    active: isActive,
    options: group.items.filter(isOptionAvailable).map(({ id, name, price, image }) => ({
      id,
      name,
      price,
      selected: chosen.some((option) => option.id === id),
      ...(image ? { image } : {}),
    })),
  };
}

interface Composition {
  item: Product;
  selected: OptionSelectionMap;
  activeGroupId: string | null;
  totalPrice: number;
}

export const buildComposePreview = ({ item, selected, activeGroupId, totalPrice }: Composition): DisplayPreview => ({
  kind: "compose",
  name: item.name,
  basePrice: effectivePriceOf(item),
  price: totalPrice,
  groups: item.optionGroups.map((group) => previewGroup(group, selected, group.id === activeGroupId)),
  ...detailsOf(item),
});

export const buildInfoPreview = (product: Product): DisplayPreview => ({
  kind: "info",
  name: product.name,
  basePrice: effectivePriceOf(product),
  price: effectivePriceOf(product),
  groups: [],
  ...detailsOf(product),
});

/** What was chosen in a group; of an ingredient group, what was taken out. */
export const groupSelectionLabels = ({ ingredient, options }: Pick<PreviewGroup, "ingredient" | "options">): string[] =>
  ingredient
    ? options.filter(({ selected }) => !selected).map(({ name }) => tr("Sans {{p0}}", { p0: name }))
    : options.filter(({ selected }) => selected).map(({ name }) => name);

/** "Cuisson : Saignant": where the cashier is. */
export function activeGroupSummary({ groups }: Pick<DisplayPreview, "groups">): string | undefined {
  const active = groups.find((group) => group.active);
  if (!active) return undefined;
  const labels = groupSelectionLabels(active);
  return labels.length > 0 ? `${active.name} : ${labels.join(", ")}` : active.name;
}

const isPreview = (value: unknown): value is DisplayPreview =>
  isRecord(value) &&
  (value.kind === "compose" || value.kind === "info") &&
  typeof value.name === "string" &&
  typeof value.price === "number" &&
  Array.isArray(value.groups);

/** The display's side: a message about another matter gives nothing; one without a product ends the preview. */
export function parsePreviewMessage(message: unknown): { product: DisplayPreview | undefined } | undefined {
  if (!isRecord(message) || message.kind !== "preview") return undefined;
  return { product: isPreview(message.product) ? message.product : undefined };
}
