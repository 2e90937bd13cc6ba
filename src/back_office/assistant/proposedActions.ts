/*
 * Turns what the assistant proposes into calls to the server. An action is a type and a loose
 * payload; KINDS holds, for a type, the schema that the payload must fit and the single write that
 * it becomes, with a sentence for the person who decides. describeAction and executeProposedAction
 * both go through readAction, so the sentence and the request come from the same reading. Price
 * changes are compared with the present prices twice: early by priceRefusal, to warn, and again
 * right before the write.
 */
import * as z from "zod/mini";
import { formatMovementDelta } from "@/back_office/shared/stock/movementText";
import { knowsAdditions } from "@/core/http/additions";
import { CallError } from "@/core/http/call";
import { getClient } from "@/core/http/client";
import { OutcomeUnknown } from "@/core/http/doOnce";
import { failedAnswer, mayHaveBeenDone } from "@/core/http/failures";
import { asRecord, asText, toNumber } from "@/core/lib/json";
import { MOVEMENT_TYPES } from "@/core/menu/stockRules";
import { formatDay, formatMoney, tr } from "@/i18n";

/** What the assistant offers to change. */
export interface ProposedAction {
  type: string;
  label: string;
  payload: Record<string, unknown>;
  /** The name of what it changes, from the restaurant's own records; null when that does not exist. */
  target?: string | null;
}

/**
 * Holds for a rise and a fall alike, as isTooFar takes the absolute difference.
 */
const MAX_PROPOSED_PRICE_CHANGE_PERCENT = 20;

/**
 * Trimmed before it is measured, so a name of spaces counts as empty and is refused.
 */
const name = z.string().check(z.trim(), z.minLength(1), z.maxLength(200));
const words = z.optional(z.nullable(z.string().check(z.maxLength(2000))));
/**
 * An empty id is refused because the path built from it would name no single record.
 */
const id = z.string().check(z.minLength(1), z.maxLength(200));
/** A server may send it as a text, "11.50". */
const amount = z.pipe(
  z.transform((value) => (typeof value === "string" && value.trim() !== "" ? Number(value) : value)),
  z.number().check(z.minimum(0), z.maximum(100_000)),
);

/**
 * says and body are made together from the same parsed data; a change to what is written needs its
 * sentence changed too.
 */
interface Write {
  method: "post" | "put";
  path: string;
  body: unknown;
  /** What will be written, for the person who decides. */
  says: string;
}

interface Kind {
  read: (payload: unknown) => Write | undefined;
  /**
   * Marks a kind whose payload has productId and newPrice: the price checks read these two fields
   * by name from the raw payload.
   */
  isPrice?: boolean;
}

/** One kind of action: what its payload must hold, and the one call that it becomes. */
function kind<Schema extends z.core.$ZodType>(
  schema: Schema,
  write: (payload: z.output<Schema>) => Write,
  isPrice = false,
): Kind {
  return {
    read: (payload) => {
      // The parsed data goes on, not the raw payload: a price sent as "11.50" becomes 11.5. A
      // blank text stays a text and fails the number check, where Number("") would have made it a
      // price of 0.
      const result = z.safeParse(schema, payload);
      return result.success ? write(result.data) : undefined;
    },
    isPrice,
  };
}

/**
 * Encoding keeps the key within one path segment: "a/b" becomes "a%2Fb".
 */
const at = (path: string, key: string) => `/api/admin/${path}/${encodeURIComponent(key)}`;
/**
 * Whatever is not PERCENT is money, which covers AMOUNT of promo codes and FIXED of offers.
 */
const discountText = (type: string, value: number) => (type === "PERCENT" ? `−${value} %` : `−${formatMoney(value)}`);

const promoCode = z.looseObject({
  code: name,
  discountValue: amount,
  discountType: z.optional(z.enum(["PERCENT", "AMOUNT"])),
});
// Without a kind of discount the offer would take nothing off, whatever its value says.
const offer = z.looseObject({
  name,
  discountValue: amount,
  discountType: z.enum(["PERCENT", "FIXED"]),
  productIds: z.optional(z.array(id)),
  categoryIds: z.optional(z.array(id)),
});

function offerText({
  name: offered,
  discountType,
  discountValue,
  productIds = [],
  categoryIds = [],
}: z.output<typeof offer>): string {
  const words = { p0: offered, p1: discountText(discountType, discountValue) };

  // An empty list counts like a missing one: the offer is then for the whole menu, and the person
  // must be able to read that before applying it.
  return productIds.length + categoryIds.length > 0
    ? tr("Nouvelle offre {{p0}} : {{p1}}", words)
    : tr("Nouvelle offre {{p0}} sur toute la carte : {{p1}}", words);
}

/**
 * The keys are the types that an action may have. Schemas made with z.object drop the fields they
 * do not name, so these do not reach the server; the two loose ones, for promo codes and offers,
 * let further fields through into the body.
 */
const KINDS: Readonly<Record<string, Kind>> = {
  CREATE_PROMO_CODE: kind(promoCode, (body) => ({
    method: "post",
    path: "/api/admin/promo-codes",
    body,
    says: tr("Nouveau code promo {{p0}} : {{p1}}", {
      p0: body.code,
      p1: discountText(body.discountType ?? "PERCENT", body.discountValue),
    }),
  })),
  CREATE_OFFER: kind(offer, (body) => ({ method: "post", path: "/api/admin/offers", body, says: offerText(body) })),
  ADJUST_STOCK: kind(
    z.object({
      productId: id,
      movementType: z.enum(MOVEMENT_TYPES),
      quantity: z.int().check(z.minimum(0), z.maximum(100_000)),
      reason: words,
    }),
    ({ productId, movementType: type, quantity, reason }) => ({
      method: "post",
      path: `${at("stock", productId)}/movements`,
      body: { type, quantity, ...(reason ? { reason } : {}) },
      says: tr("Mouvement de stock : {{p0}}", { p0: formatMovementDelta(type, quantity) }),
    }),
  ),
  TOGGLE_PRODUCT_AVAILABILITY: kind(z.object({ productId: id, active: z.boolean() }), ({ productId, active }) => ({
    method: "put",
    path: at("products", productId),
    body: { active },
    says: active ? tr("Le produit sera en vente") : tr("Le produit ne sera plus en vente"),
  })),
  PAUSE_PROMO_CODE: kind(z.object({ promoCodeId: id }), ({ promoCodeId }) => ({
    method: "put",
    path: at("promo-codes", promoCodeId),
    body: { active: false },
    says: tr("Le code promo ne sera plus accepté"),
  })),
  EXTEND_PROMO_CODE: kind(
    z.object({ promoCodeId: id, validTo: z.string().check(z.regex(/^\d{4}-\d{2}-\d{2}/)) }),
    ({ promoCodeId, validTo }) => ({
      method: "put",
      path: at("promo-codes", promoCodeId),
      body: { validTo },
      says: tr("Code promo valable jusqu'au {{p0}}", { p0: formatDay(validTo) }),
    }),
  ),
  CREATE_PRODUCT: kind(
    z.object({ categoryId: id, name, description: words, price: amount }),
    ({ categoryId, description, ...product }) => ({
      method: "post",
      path: "/api/admin/products",
      body: { categoryId, ...product, ...(description ? { description } : {}) },
      says: tr("Nouveau produit {{p0}} à {{p1}}", { p0: product.name, p1: formatMoney(product.price) }),
    }),
  ),
  CREATE_CATEGORY: kind(z.object({ name, description: words }), ({ name: category, description }) => ({
    method: "post",
    path: "/api/admin/categories",
    body: { name: category, ...(description ? { description } : {}) },
    says: tr("Nouvelle catégorie {{p0}}", { p0: category }),
  })),
  RENAME_CATEGORY: kind(z.object({ categoryId: id, name }), ({ categoryId, name: category }) => ({
    method: "put",
    path: at("categories", categoryId),
    body: { name: category },
    says: tr("La catégorie s'appellera {{p0}}", { p0: category }),
  })),
  ADJUST_PRODUCT_PRICE: kind(
    z.object({ productId: id, newPrice: amount }),
    ({ productId, newPrice }) => ({
      method: "put",
      path: at("products", productId),
      body: { price: newPrice },
      says: tr("Nouveau prix : {{p0}}", { p0: formatMoney(newPrice) }),
    }),
    true,
  ),
  CREATE_UPSELL_RULE: kind(
    z.object({
      name,
      triggerProductId: z.optional(z.nullable(id)),
      suggestedProductIds: z.array(id).check(z.minLength(1)),
      message: words,
    }),
    (body) => ({
      method: "post",
      path: "/api/admin/upsell",
      body,
      says: tr("Nouvelle suggestion {{p0}}", { p0: body.name }),
    }),
  ),
  CREATE_OPTION_GROUP: kind(
    z.object({
      name,
      type: z.enum(["SINGLE", "MULTIPLE", "QUANTITY", "INGREDIENT"]),
      minSelect: z.optional(z.number()),
      maxSelect: z.optional(z.nullable(z.number())),
    }),
    (body) => ({
      method: "post",
      path: "/api/admin/options",
      body,
      says: tr("Nouveau groupe d'options {{p0}}", { p0: body.name }),
    }),
  ),
  ADD_OPTION_ITEM: kind(z.object({ optionGroupId: id, name, price: amount }), ({ optionGroupId, ...item }) => ({
    method: "post",
    path: `${at("options", optionGroupId)}/items`,
    body: item,
    says: tr("Nouvelle option {{p0}} à {{p1}}", { p0: item.name, p1: formatMoney(item.price) }),
  })),
};

const CREATED_AS_PROPOSED: Readonly<Record<string, string>> = {
  CREATE_PROMO_CODE: "/api/admin/promo-codes",
  CREATE_OFFER: "/api/admin/offers",
};

/**
 * A plain server has promo codes and offers in forms of its own: they are shown field by field, and go back as they
 * came.
 */
function asProposed({ type, payload }: ProposedAction): Write | undefined {
  const path = CREATED_AS_PROPOSED[type];
  // With our own back end, a payload that does not fit its schema stays refused.
  if (!path || knowsAdditions()) return undefined;
  // A payload of code "ETE" and value 10 reads "code : ETE · value : 10", so the person sees what
  // is sent. An empty payload gives an empty text, which counts as no description.
  const fields = Object.entries(asRecord(payload)).map(
    ([field, value]) => `${field} : ${typeof value === "string" ? value : JSON.stringify(value)}`,
  );

  return { method: "post", path, body: payload, says: fields.join(" · ") };
}

/**
 * The schema is tried first and asProposed after it. Object.hasOwn keeps a type such as "toString"
 * from finding something inherited.
 */
const readAction = (action: ProposedAction) =>
  Object.hasOwn(KINDS, action.type) ? (KINDS[action.type]?.read(action.payload) ?? asProposed(action)) : undefined;

/** What an action will write; nothing for one that this till does not understand, which cannot be applied. */
export function describeAction(action: ProposedAction): string | undefined {
  // A null target leaves no text, and the cards cannot be applied without one. An undefined target
  // means that no name was given, and the sentence stands alone.
  const says = action.target === null ? undefined : readAction(action)?.says;
  return says && action.target ? `${action.target} · ${says}` : says;
}

/**
 * Goes by the type alone, so it is also true for a price change whose payload cannot be read.
 */
export const isPriceChange = ({ type }: ProposedAction): boolean =>
  Object.hasOwn(KINDS, type) && KINDS[type]?.isPrice === true;

/** What each product costs now. */
export type PresentPrices = ReadonlyMap<string, number>;

export async function fetchPresentPrices(): Promise<PresentPrices> {
  const { data } = await getClient().get<{ products?: ReadonlyArray<{ id: string; price: unknown }> }>(
    "/api/admin/products",
  );

  // Without a list the map is empty: priceRefusal then has nothing to object, and
  // checkProposedPriceChange reports the product as not found.
  return new Map(data.products?.map(({ id: productId, price }) => [productId, toNumber(price)]));
}

/** In whole cents: 10.00 to 12.00 is exactly 20 %. */
const isTooFar = (newPrice: number, current: number): boolean =>
  current > 0 &&
  Math.round(Math.abs(newPrice - current) * 100) * 100 > Math.round(current * 100) * MAX_PROPOSED_PRICE_CHANGE_PERCENT;

const tooFarText = (current: number): string =>
  tr("L'assistant change un prix de {{p0}} % au plus, et il est de {{p1}} : modifie-le dans le menu.", {
    p0: MAX_PROPOSED_PRICE_CHANGE_PERCENT,
    p1: formatMoney(current),
  });

/** Why a price cannot be changed as proposed, said before anybody presses. */
export function priceRefusal(action: ProposedAction, prices: PresentPrices): string | undefined {
  const current = isPriceChange(action) ? prices.get(String(action.payload.productId)) : undefined;
  return current !== undefined && isTooFar(Number(action.payload.newPrice), current) ? tooFarText(current) : undefined;
}

/** Refuses a price far from the present one, which may be another than when the change was `offered`. */
export async function checkProposedPriceChange(
  productId: string,
  newPrice: number,
  offered?: PresentPrices,
): Promise<void> {
  // Loaded anew for this check, as the prices behind the card may be old by now.
  const current = (await fetchPresentPrices()).get(productId);
  if (current === undefined)
    throw new Error(tr("Produit introuvable — il a peut-etre ete supprime depuis la proposition."));
  // At 10.00, a new price of 11.50 gives 150 × 100 = 15000 against 1000 × 20 = 20000 and passes. A
  // present price of 0 sets no limit, as no percentage can be taken of it.
  if (!isTooFar(newPrice, current)) return;

  // Chooses the reason given. If the price was 11 when offered and is 10 now, the person is told
  // that it changed; if it is the same or was not known, the limit itself is the reason.
  const before = offered?.get(productId);

  throw new Error(
    before === undefined || before === current
      ? tooFarText(current)
      : tr(
          "Le prix a change depuis la proposition (actuellement {{p0}}) — variation trop importante, veuillez reessayer.",
          { p0: formatMoney(current) },
        ),
  );
}

/**
 * Carries an action out. `key` is made once for the action: pressed again after a lost answer, our back end does it
 * once.
 */
export async function executeProposedAction(
  action: ProposedAction,
  key: string,
  offered?: PresentPrices,
): Promise<void> {
  const write = readAction(action);
  if (!write) throw new Error(tr("Cette action n'est pas reconnue par la caisse : elle n'a pas été appliquée."));
  // Comes after the reading, because String and Number rely on fields that the schema has
  // accepted, and before the write, so that a refused price sends nothing.
  if (isPriceChange(action))
    await checkProposedPriceChange(String(action.payload.productId), Number(action.payload.newPrice), offered);

  try {
    await getClient()[write.method](write.path, write.body, { headers: { ours: { "idempotency-key": key } } });
  } catch (error) {
    // A lost answer to a post leaves open whether the thing was made, and without our back end a
    // repeat could make it twice, so the doubt gets an error of its own. A put sets the same
    // values again and keeps its error.
    throw write.method === "post" && !knowsAdditions() && mayHaveBeenDone(error) ? new OutcomeUnknown() : error;
  }
}

export function actionErrorMessage(error: unknown): string {
  const otherwise = tr("Erreur lors de l'application de l'action");
  const { status, body } = failedAnswer(error);
  // The server's own words come first, error before message; the general text fills in when both
  // are empty.
  if (status) return asText(body.error) || asText(body.message) || otherwise;
  // Errors thrown above, such as a refused price, carry a text written for the person and are
  // shown as they are. The message of a CallError is replaced by the general text.
  return error instanceof Error && !(error instanceof CallError) && error.message ? error.message : otherwise;
}
