import { tr } from "@/i18n";
import type { DecorType, FloorDecor } from "@/tables/store/floorData";

export const TABLE_SIZE_PRESETS = [
  { label: "XXS", width: 48, height: 48 },
  { label: "XS", width: 64, height: 64 },
  { label: "S", width: 90, height: 90 },
  { label: "M", width: 110, height: 110 },
  { label: "L", width: 140, height: 140 },
  { label: "XL", width: 180, height: 110 },
] as const;

export const DECOR_LIBRARY: ReadonlyArray<{ type: DecorType; label: () => string }> = [
  { type: "wall", label: () => tr("Mur") },
  { type: "window", label: () => tr("Fenetre") },
  { type: "door", label: () => tr("Porte") },
  { type: "bar", label: () => tr("Bar") },
  { type: "plant", label: () => tr("Plante") },
  { type: "text", label: () => tr("Etiquette") },
];

export const hasLabel = ({ type }: Pick<FloorDecor, "type">): boolean =>
  type === "bar" || type === "door" || type === "text";

export const kindWord = (type: DecorType): string =>
  DECOR_LIBRARY.find((entry) => entry.type === type)?.label() ?? tr("Mur trace");

/** What an edit calls it. */
export const nameOfDecor = ({ label, type }: Pick<FloorDecor, "label" | "type">): string => label || kindWord(type);
