import { sendOrQueueAdminMutation } from "@/core/adminQueue/adminMutations";
import { OFFLINE_TEMP_PREFIX } from "@/core/adminQueue/tempIds";
import { mayHaveBeenDone } from "@/core/http/failures";
import { uuid } from "@/core/lib/ids";
import { asRecord } from "@/core/lib/json";
import { movedStock } from "@/core/menu/stockRules";
import { authStore } from "@/core/session/authStore";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import { currentTime } from "@/core/time/clock";
import { type MovementPage, movementPage, type MovementQuery, readMovementPage } from "./movementPages";
import { inStockTurn, lastSeenStock, readOrLastSeen, stockPath } from "./products";
import type { NewStockMovement, StockMovement, StockRecord } from "./records";
import { cacheStockMovements, patchCachedStockProduct, readCachedStockMovements } from "./stockCaches";

/**
 * Movements that failed without an answer, and the ids under which they may have been made: the same again is the same
 * one.
 */
const unconfirmed = new Map<string, string>();

/** Records a movement, once. The stock as it then is comes with it. */
export const addStockMovement = (
  productId: string,
  movement: NewStockMovement,
): Promise<{ data: StockMovement; stock: StockRecord }> =>
  inStockTurn(productId, async () => {
    const isOurs = sameRestaurant();
    const createdAt = currentTime().toISOString();
    const write = JSON.stringify([productId, movement]);
    const id = unconfirmed.get(write) ?? uuid();
    const tempId = `${OFFLINE_TEMP_PREFIX}stock-movement:${id}`;
    const optimistic: StockMovement = { id: tempId, productId, ...movement, createdAt, createdBy: null };
    // Sent later, it may be somebody else who is signed in.
    const userId = authStore.getState().user?.id;
    const body = { ...movement, ours: { id, userId } };
    let answer;

    try {
      const options = { entityKind: "stockMovement", tempId, responseKey: "data", follows: stockPath(productId) };
      answer = asRecord(
        await sendOrQueueAdminMutation<unknown>(
          "post",
          `${stockPath(productId)}/movements`,
          body,
          { data: optimistic },
          options,
        ),
      );
      unconfirmed.delete(write);
    } catch (error) {
      if (mayHaveBeenDone(error)) unconfirmed.set(write, id);
      throw error;
    }

    const data = answer.data as StockMovement;
    const saved = answer.stock as StockRecord | undefined;
    const move = (stock: StockRecord): StockRecord => movedStock(stock, movement, createdAt);
    const stock = saved ?? move(lastSeenStock(productId));

    if (isOurs()) {
      patchCachedStockProduct(productId, saved ? () => saved : move);
      cacheStockMovements(productId, [
        data,
        ...(readCachedStockMovements(productId) ?? []).filter((known) => known.id !== data.id && known.id !== tempId),
      ]);
    }

    return { data, stock };
  });

/** What happened to one product, newest first. Without the server, all that was last seen. */
export async function fetchProductStockMovements(
  productId: string,
  { page = 1, limit = 20 } = {},
): Promise<MovementPage<StockMovement> & { isLastSeen: boolean }> {
  const { value, isLastSeen } = await readOrLastSeen(
    `${stockPath(productId)}/movements`,
    (body) => movementPage<StockMovement>(body, page),
    ({ data }) => {
      if (page === 1) cacheStockMovements(productId, data);
    },
    () => {
      const data = readCachedStockMovements(productId);
      return data && { data, total: data.length, page: 1, totalPages: data.length > 0 ? 1 : 0 };
    },
    { page, limit },
  );

  return { ...value, isLastSeen };
}

/** A page of what happened to all products. Needs the server. */
export const fetchStockMovements = (
  query: MovementQuery = {},
): Promise<MovementPage<StockMovement & { productName: string }>> =>
  readMovementPage("/api/admin/stock/movements", query);
