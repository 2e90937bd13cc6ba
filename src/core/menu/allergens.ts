import { tr } from "@/i18n";

/** The fourteen that must be declared, by the ids that products and customers keep. */
export const ALLERGENS: ReadonlyArray<readonly [string, () => string]> = [
  ["gluten", () => tr("Gluten")],
  ["crustaces", () => tr("Crustacés")],
  ["oeufs", () => tr("Œufs")],
  ["poissons", () => tr("Poissons")],
  ["arachides", () => tr("Arachides")],
  ["soja", () => tr("Soja")],
  ["lait", () => tr("Lait")],
  ["fruits-a-coque", () => tr("Fruits à coque")],
  ["celeri", () => tr("Céleri")],
  ["moutarde", () => tr("Moutarde")],
  ["sesame", () => tr("Sésame")],
  ["sulfites", () => tr("Sulfites")],
  ["lupin", () => tr("Lupin")],
  ["mollusques", () => tr("Mollusques")],
];

export const allergenLabel = (id: string): string => ALLERGENS.find(([known]) => known === id)?.[1]() ?? id;
