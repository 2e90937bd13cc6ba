/*
 * Holds the small menu of the second demo restaurant as two tables and turns them into full
 * records. Both functions lay the few given fields over a blank record, so fields not named here
 * keep the blank's values. The caller passes createdAt, which all records of a call share.
 */
import { BLANK_CATEGORY, BLANK_PRODUCT } from "../menu/blankRecords";
import type { CategoryRecord, ProductRecord } from "../model";
import { type Drawing, picture } from "./pictures";

const CATEGORIES = [
  ["sandwichs", "Sandwichs"],
  ["boissons", "Boissons"],
  ["gourmandises", "Gourmandises"],
] as const;

/**
 * The art is the drawing, then the ground, then the drawing's own colours. The categoryId has to
 * be one of the ids in CATEGORIES, which the types do not check.
 */
const PRODUCTS: ReadonlyArray<
  readonly [categoryId: string, id: string, name: string, price: number, art: readonly [Drawing, string, ...string[]]]
> = [
  ["sandwichs", "jambon-beurre", "Jambon-beurre", 5.5, ["board", "#f0dfc6", "#e9a3a0"]],
  ["sandwichs", "poulet-crudites", "Poulet crudités", 6.2, ["burger", "#e4ead3", "#dba04f", "#fff4d8"]],
  ["sandwichs", "tomate-mozza", "Tomate mozzarella", 6, ["salad", "#f3dcd2", "#fff", "#d8563c"]],
  ["boissons", "eau", "Eau minérale", 2, ["bottle", "#d5e2e8", "#7fb4cf"]],
  ["boissons", "citronnade", "Citronnade", 3.5, ["glass", "#eef0cf", "#f3e27a"]],
  ["boissons", "cafe", "Café", 1.8, ["cup", "#d8c7b4", "#4a2c1d"]],
  ["gourmandises", "crepe-sucre", "Crêpe au sucre", 3, ["pancake", "#f0e0cb", "#e8b368", "#f6ead2"]],
  ["gourmandises", "glace", "Glace à emporter", 3.5, ["ice", "#dbe7ee", "#f29ab0"]],
];

/**
 * The place in the table becomes the order on the menu.
 */
export const kiosqueCategories = (createdAt: string): CategoryRecord[] =>
  CATEGORIES.map(([id, name], order) => ({ ...BLANK_CATEGORY, id, name, order, createdAt }));

/**
 * Here order counts through the whole list, not afresh in each category: eau has 3.
 */
export const kiosqueProducts = (createdAt: string): ProductRecord[] =>
  PRODUCTS.map(([categoryId, id, name, price, [drawing, ground, ...colours]], order) => ({
    ...BLANK_PRODUCT,
    id,
    name,
    price,
    vatRate: 5.5,
    image: picture(drawing, ground, ...colours),
    categoryId,
    order,
    createdAt,
  }));
