import { foldText } from "@/core/lib/text";
import { type PageQuery, pageCount, pageOf } from "../kernel/paging";
import type { Kind, ListQuery } from "../kernel/store";
import type { Kinds } from "../model";

/** A page of movements, newest first. */
function pageOfMovements<T extends { id: string }>(movements: Kind<T>, restaurantId: string, which: ListQuery, query: PageQuery) {
  const page = pageOf(query, 20);
  const { limit, offset } = page;
  return { data: movements.list(restaurantId, { ...which, order: "newest", limit, offset }), ...pageCount(movements.count(restaurantId, which), page) };
}

/** What moved after a moment, by when it happened: a till without a network tells it later. */
const movedAfter = ({ stockMovements }: Pick<Kinds, "stockMovements">, restaurantId: string, productId: string, at: string) =>
  stockMovements.list(restaurantId, { state: productId, from: at }).filter(({ createdAt }) => createdAt > at);

/** What one till sends in a row does not all take equally long: a delivery right after a count comes on top of it. */
const SAME_TIME_MS = 30_000;

/** Whether somebody has counted since: what was sold or delivered before is in their count. */
export const isCountedSince = (kinds: Pick<Kinds, "stockMovements">, restaurantId: string, productId: string, at: string): boolean =>
  movedAfter(kinds, restaurantId, productId, new Date(Date.parse(at) + SAME_TIME_MS).toISOString()).some(({ type }) => type === "ADJUSTMENT");

/** What is left of so many that were counted at a moment: others went on selling. */
export const leftOfCount = (kinds: Pick<Kinds, "stockMovements">, restaurantId: string, productId: string, counted: number, at: string): number =>
  movedAfter(kinds, restaurantId, productId, at)
    .filter(({ type }) => type !== "ADJUSTMENT")
    .reduce((left, { type, quantity }) => (type === "IN" ? left + quantity : left - quantity), counted);

/** What happened to one product. */
export const movementsOf = ({ stockMovements }: Kinds, restaurantId: string, productId: string, query: PageQuery) => pageOfMovements(stockMovements, restaurantId, { state: productId }, query);

/**
 * What happened to everything, by type and name. Every sale of something counted makes a movement: a name is looked up
 * among the things that moved, and never in all that ever happened to them.
 */
export function searchMovements<T extends { id: string }>(movements: Kind<T>, nameOf: (movement: T) => string, restaurantId: string, query: PageQuery) {
  const search = foldText(query.search?.trim() ?? "");
  const isFound = (id: string) => movements.list(restaurantId, { state: id, order: "newest", limit: 1 }).some((last) => foldText(nameOf(last)).includes(search));
  const which: ListQuery = {
    ...(search ? { state: movements.states(restaurantId).filter(isFound) } : {}),
    ...(query.type ? { holding: [`"type":${JSON.stringify(query.type)}`] } : {}),
  };
  return pageOfMovements(movements, restaurantId, which, query);
}
