import { textFinder } from "@/core/lib/text";
import { type PageQuery, pageCount, pageOf } from "../kernel/paging";
import { fieldText, type Kind, type ListQuery } from "../kernel/store";
import type { Kinds } from "../model";

/** A page of movements, newest first. */
function pageOfMovements<T extends { id: string }>(
  movements: Kind<T>,
  restaurantId: string,
  which: ListQuery,
  query: PageQuery,
) {
  const page = pageOf(query, 20);
  const { limit, offset } = page;

  return {
    data: movements.list(restaurantId, { ...which, order: "newest", limit, offset }),
    ...pageCount(movements.count(restaurantId, which), page),
  };
}

/** What happened to one product. */
export const movementsOf = ({ stockMovements }: Kinds, restaurantId: string, productId: string, query: PageQuery) =>
  pageOfMovements(stockMovements, restaurantId, { state: productId }, query);

/**
 * What happened to everything, by type and name. Every sale of something counted makes a movement: a name is looked up
 * among the things that moved, and never in all that ever happened to them.
 */
export function searchMovements<T extends { id: string; type: string }>(
  movements: Kind<T>,
  nameOf: (movement: T) => string,
  restaurantId: string,
  query: PageQuery,
) {
  const search = query.search?.trim() ?? "";
  const isFound = textFinder(search.trim());
  const hasName = (id: string) =>
    movements.list(restaurantId, { state: id, order: "newest", limit: 1 }).some((last) => isFound(nameOf(last)));
  const which: ListQuery = {
    ...(search ? { state: movements.states(restaurantId).filter(hasName) } : {}),
    ...(query.type ? { holding: [fieldText<T>("type", query.type)] } : {}),
  };

  return pageOfMovements(movements, restaurantId, which, query);
}
