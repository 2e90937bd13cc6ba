/*
 * Keeps the stock of each product and the history of movements behind it. The current state sits
 * on the product record, while movements are records of their own that carry the product's id and
 * name. Counts and movements may arrive late from a till that was offline, so both writes work
 * with the time at which they were made and ask whether somebody has counted since. A late entry
 * is still written to the history, but it does not overrule a newer count.
 */
import { z } from "zod";
import { editedStock, isAtThreshold, MOVEMENT_TYPES, movedStock } from "@/core/menu/stockRules";
import type { RouteFamily } from "../../kernel/api";
import { keyAlreadyUsed } from "../../kernel/errors";
import { id, text } from "../../menu/fields";
import { kinds, type ProductRecord, type StockState } from "../../model";
import { Desk } from "../../orders/rights/desk";
import { isCountedSince, leftOfCount, madeAt } from "../../stock/lateCounts";
import { movementsOf, searchMovements } from "../../stock/movements";
import { stockList } from "../../stock/products";

/**
 * Null is a value of its own, for a quantity that is not counted, and differs from 0. Numbers
 * below zero are accepted too.
 */
const count = z.number().int().min(-100_000).max(1_000_000).nullable();
const stockUpdate = z
  .object({
    quantity: count,
    isAvailable: z.boolean(),
    temporaryUnavailableUntil: z.iso.datetime({ offset: true }).nullable(),
    temporaryUnavailableReason: text(500).nullable(),
    lowStockThreshold: count,
    autoReorder: z.boolean(),
    reorderQuantity: count,
    supplier: text(200).nullable(),
  })
  .partial();

/**
 * A quantity of 0 passes only for an ADJUSTMENT, since a count may find the shelf empty. The other
 * types need at least 1.
 */
const newMovement = z
  .object({
    /** Made by the till, once: the same movement sent again is the same one. */
    id: id.optional(),
    type: z.enum(MOVEMENT_TYPES),
    quantity: z.number().int().min(0).max(1_000_000),
    reason: text(500).default(""),
    /** Who recorded it, when it is only sent now under another session. */
    userId: id.optional(),
  })
  .refine(({ type, quantity }) => quantity > 0 || type === "ADJUSTMENT", { path: ["quantity"] });

/**
 * Laid under a product's own stock wherever it is read for a change, so that a product without any
 * stock still has the fields that StockState requires.
 */
const UNCOUNTED: StockState = { quantity: null, isAvailable: true, temporaryUnavailableUntil: null };

const COUNTS = { permission: ["manage_menu", "manage_stock"] } as const;

/** What is left of each product, and how it came to that. */
export const stockRoutes: RouteFamily = (api, context) => {
  const shared = kinds(context.store);
  const { products, stockMovements } = shared;
  // Replaces the whole stock of the product and hands back what the store kept. Callers must pass
  // a complete state, not only the fields that changed.
  const save = (restaurantId: string, product: ProductRecord, stock: StockState) =>
    products.put(restaurantId, { ...product, stock }).stock;

  api.get("/api/admin/stock/products", COUNTS, ({ restaurantId, now }) => ({
    data: stockList(shared, restaurantId, now),
  }));

  api.get("/api/admin/stock/alerts", COUNTS, ({ restaurantId, now }) => ({
    data: stockList(shared, restaurantId, now)
      .filter(isAtThreshold)
      .map(({ id: productId, name: productName, quantity, lowStockThreshold }) => ({
        productId,
        productName,
        quantity,
        lowStockThreshold,
      })),
  }));

  /** Only the fields that are named change: what was sold since the screen was read stays counted. */
  api.put("/api/admin/stock/:id", { ...COUNTS, body: stockUpdate }, (call) => {
    const { restaurantId, params, session, now, emit } = call;
    const product = products.get(restaurantId, params.id ?? "");
    // The threshold is taken out of the changes because null means something else there: it
    // removes the field, which is done further down.
    const { lowStockThreshold, ...changes } = call.body;
    const { quantity } = changes;

    // Only a number is a count and leaves a movement. A quantity of null goes on as an ordinary
    // change, and an absent one changes nothing.
    if (typeof quantity === "number") {
      const createdAt = madeAt(call);
      // If a newer count exists, the quantity is taken out of the changes and the other fields
      // still apply. If not, leftOfCount works out the quantity from the count and its time. Both
      // read the history before this count is added to it, so the count is not set against itself.
      if (isCountedSince(stockMovements, restaurantId, product.id, createdAt)) delete changes.quantity;
      else changes.quantity = leftOfCount(stockMovements, restaurantId, product.id, quantity, createdAt);
      // By it, what an offline till sold before is not taken off the count.
      stockMovements.create(restaurantId, {
        type: "ADJUSTMENT",
        quantity,
        reason: "",
        productId: product.id,
        productName: product.name,
        createdAt,
        createdBy: session.account.name,
      });
    }

    const stock: StockState = editedStock({ ...UNCOUNTED, ...product.stock }, changes, now.toISOString());
    // Three cases: null removes the threshold, a number sets it, and an absent field leaves the
    // present one. The number 0 sets a threshold of 0, because the test is against undefined.
    if (lowStockThreshold === null) delete stock.lowStockThreshold;
    else if (lowStockThreshold !== undefined) stock.lowStockThreshold = lowStockThreshold;
    save(restaurantId, product, stock);
    emit("stock:updated", { productId: product.id });
    return { stock };
  });

  api.get("/api/admin/stock/movements", COUNTS, ({ restaurantId, query }) =>
    searchMovements(stockMovements, ({ productName }) => productName, restaurantId, query),
  );

  // Fetches the product first, so an unknown id is refused instead of looking like a product
  // without movements.
  api.get("/api/admin/stock/:id/movements", COUNTS, ({ restaurantId, params, query }) =>
    movementsOf(shared, restaurantId, products.get(restaurantId, params.id ?? "").id, query),
  );

  api.post("/api/admin/stock/:id/movements", { ...COUNTS, body: newMovement }, (call) => {
    const { restaurantId, params, body, emit } = call;
    const product = products.get(restaurantId, params.id ?? "");
    // A till may send a movement again when it missed the answer. The same id for the same product
    // returns the stored movement and the present stock, and nothing is moved twice: a delivery of
    // 5 sent two times adds 5.
    const known = body.id === undefined ? undefined : stockMovements.find(restaurantId, body.id);
    // An id that already belongs to another product's movement is no repeat, so it is refused
    // rather than answered with the wrong record.
    if (known && known.productId !== product.id) throw keyAlreadyUsed();
    if (known) return { data: known, stock: { ...UNCOUNTED, ...product.stock } };

    // The user id is split off so that it is not stored with the movement; it only helps to find
    // the name for createdBy.
    const { userId, ...movement } = body;
    const createdAt = madeAt(call);
    const desk = Desk.of(call, context, shared);
    // The person named in the body counts if the desk finds such a colleague here. Otherwise the
    // movement goes under whoever is making the call.
    const by = (userId ? desk.colleagueHere(userId) : undefined) ?? desk.actor;
    const before: StockState = { ...UNCOUNTED, ...product.stock };
    // Only an ADJUSTMENT states a total, so only its quantity is corrected for the time at which
    // it was made. For the other types the number is the movement itself.
    const counted =
      movement.type === "ADJUSTMENT"
        ? leftOfCount(stockMovements, restaurantId, product.id, movement.quantity, createdAt)
        : movement.quantity;
    // Somebody counted after it: the shelf that they saw had it already.
    const stock = isCountedSince(stockMovements, restaurantId, product.id, createdAt)
      ? before
      : save(restaurantId, product, movedStock(before, { ...movement, quantity: counted }, createdAt));
    // Keeps the quantity as it was sent, not the corrected one, so the history shows what the
    // person recorded. It is written even when a newer count left the stock untouched, and only
    // after the history was read for that decision.
    const data = stockMovements.create(restaurantId, {
      ...movement,
      productId: product.id,
      productName: product.name,
      createdAt,
      createdBy: by?.name ?? null,
    });

    emit("stock:updated", { productId: product.id });
    return { data, stock };
  });
};
