/*
 * Turns the requested lines of an order into order lines with a name, a unit price and a tax rate,
 * looking products, menus and combos up at the desk and never writing to it. Products, combos and
 * free-price lines take different paths and meet in one method that builds the common shape.
 * Options are priced group by group on the way and give both a surcharge and the lines to store.
 * Amounts that depend on the whole order, such as the subtotal and the shares of discounts, leave
 * here as zero and are filled in when the order is added up. What can't be found on the menu ends
 * in an ApiError, which a sale made offline can survive.
 */
import { randomUUID } from "node:crypto";
import { isSameAmount, round2 } from "@/core/lib/money";
import type { SelectedOption, ServiceMode } from "@/core/orders/order";
import { comboTaxes } from "@/pricing/comboTaxes";
import { menuPriceOverrides, menusInForce } from "@/pricing/menuSelection";
import {
  isIngredientGroup,
  isOptionAvailable,
  optionsSurcharge,
  priceOptionSelections,
  toOptionSelection,
} from "@/pricing/options";
import { applyMenuPrice, effectivePriceOf, tierPriceDelta } from "@/pricing/productPrice";
import { definedOnly } from "../../kernel/definedOnly";
import { ApiError } from "../../kernel/errors";
import type { SoldOptionGroup } from "../../menu/catalogue";
import { formerProduct, recordsAt, SHOWN_PRICE_HOLDS_MINUTES } from "../../menu/formerPrices";
import { menuSettings } from "../../menu/settings";
import type { ComboRecord, KeptIngredient, OrderComboSelection, OrderLine, OrderOption } from "../../model";
import type { ChosenOption, CustomLineRequest, ProductLineRequest } from "../requests";
import type { Desk } from "../rights/desk";

/**
 * The last resort: for an offline sale that names no rate, and for a combo where neither its tax
 * parts nor its record give one.
 */
const DEFAULT_VAT = 10;

/**
 * What a sale costs: by the menu of its moment, by that of the last minutes where the till shows its price, by the menu
 * for a till that was away, or what the customer paid there.
 */
export type Prices = "menu" | "menu-shown" | "menu-offline" | "paid";

/** When and how the order is sold: an offline sale keeps the prices of its own hour. */
export interface SaleMoment {
  /**
   * Decides which prices, menus and options hold, and is stamped as `firedAt` on lines that are
   * not held.
   */
  at: Date;
  serviceMode: ServiceMode;
  /**
   * Left out, it counts as "menu".
   */
  prices?: Prices;
  /** When the till showed the prices: the payment was opened then. */
  shownAt?: Date;
}

/** What the dish is made with beyond what was chosen. What had run out, or was taken out, is not in it. */
function keptIngredients(
  groups: readonly SoldOptionGroup[],
  chosen: readonly ChosenOption[],
): { ingredients?: KeptIngredient[] } {
  // Removals arrive among the chosen options, marked `removed`, so they are picked out by id
  // before the ingredients are filtered.
  const removed = new Set(chosen.filter((option) => option.removed).map(({ id }) => id));
  const items = groups.filter(isIngredientGroup).flatMap((group) => group.items);
  // An ingredient tied to neither a catalogue entry nor a product is not recorded.
  const isCounted = ({ catalogId, productId }: (typeof items)[number]) => Boolean(catalogId || productId);
  const kept = items.filter((item) => isCounted(item) && isOptionAvailable(item) && !removed.has(item.id));

  // With nothing kept the field is absent rather than an empty list, as the result is spread into
  // a line.
  return kept.length > 0
    ? {
        ingredients: kept.map(({ productId, catalogId }) => ({
          productId: productId ?? null,
          ...(catalogId ? { catalogId } : {}),
        })),
      }
    : {};
}

/**
 * Both come from the same selection: the surcharge is for one unit of the dish, the lines are what
 * is stored with it.
 */
interface PricedOptions {
  surcharge: number;
  lines: OrderOption[];
}

/**
 * Prices lines from the menu alone, with the rules of the till. What a request says a thing costs only chooses between
 * the prices of now and of some minutes ago. It is never taken as it is, except for the free-price line, which has no
 * other price, and for what was sold offline.
 */
export class LinePricer {
  /**
   * The menus as they are now, read once for all lines. Pricing at an earlier moment reads its own
   * instead.
   */
  private readonly menus: ReturnType<LinePricer["menusOf"]>;

  constructor(
    private readonly desk: Desk,
    private readonly moment: SaleMoment,
  ) {
    this.menus = this.menusOf(desk.now);
  }

  /**
   * Sorted by position, because `menusInForce` receives them in this order, and with the overrides
   * under the name that the pricing rules read.
   */
  private menusOf(at: Date) {
    const { store, kinds, restaurantId, now } = this.desk;

    return recordsAt(store, restaurantId, "menu", kinds.menus.list(restaurantId), at, now)
      .toSorted((a, b) => a.position - b.position)
      .map((menu) => ({ ...menu, productOverrides: menu.overrides }));
  }

  product(request: ProductLineRequest): OrderLine {
    const { offline } = request;
    const { prices = "menu" } = this.moment;
    // This comes first, so offline details play no part when the till shows its prices.
    if (prices === "menu-shown") return this.asShown(request);
    // Without offline details there is nothing to fall back on, so a product that is missing stays
    // an error.
    if (!offline || prices === "menu") return this.fromMenu(request);

    try {
      return this.fromMenu(request);
    } catch (error) {
      // Only a refusal by the menu rules leads to the fallback, a combo that has changed included.
      // Other failures go on to the caller.
      if (!(error instanceof ApiError)) throw error;
      // It was sold and eaten before it left the menu.
      return this.line(request, offline.name, offline.price, offline.taxRate ?? DEFAULT_VAT);
    }
  }

  /**
   * Looks for a moment at which the menu gave the price the till showed. With 12.00 shown, 13.00
   * at `shownAt` and 12.00 three minutes earlier, the line of that earlier moment is returned. If
   * no moment matches, the price at `shownAt` stands, so a made-up price is never charged.
   */
  private asShown(request: ProductLineRequest): OrderLine {
    const { at, shownAt = at } = this.moment;
    const line = this.fromMenu(request, shownAt);
    const { shownPrice } = request;
    // Combos are priced without regard to the moment, so a search through earlier minutes would
    // find nothing else.
    if (shownPrice === undefined || request.comboMenuId) return line;

    const isShown = ({ grossUnitPrice }: OrderLine) => isSameAmount(grossUnitPrice, shownPrice);
    if (isShown(line)) return line;

    // The till's clock may be behind: it then shows a new price at a time when the old one held here.
    const minutesBack = (minutes: number) => new Date(shownAt.getTime() - minutes * 60_000);

    // The moment of the sale is tried first, then the minutes before `shownAt` from the nearest
    // back, so the most recent match among those wins.
    for (const moment of [
      at,
      ...Array.from({ length: SHOWN_PRICE_HOLDS_MINUTES }, (_, index) => minutesBack(index + 1)),
    ]) {
      const other = this.fromMenu(request, moment);
      if (isShown(other)) return other;
    }

    return line;
  }

  private fromMenu(request: ProductLineRequest, at = this.moment.at): OrderLine {
    if (request.comboMenuId) return this.combo(request, request.comboMenuId);

    const { store, restaurantId } = this.desk;
    // Former records are used only for shown prices. In the other modes an earlier `at` still
    // selects the menus in force and the offers, but from the records of today.
    const isBefore = at < this.desk.now && this.moment.prices === "menu-shown";
    // A product without a former record at that moment falls back to the current one.
    const record =
      (isBefore ? formerProduct(store, restaurantId, request.productId, at, this.desk.now) : undefined) ??
      this.desk.catalogue.product(request.productId);

    if (!record) throw new ApiError(400, "PRODUCT_NOT_FOUND", "Un article de la commande n'existe plus dans la carte.");

    const sold = this.desk.catalogue.sold(record, at);
    const { serviceMode } = this.moment;
    const override = menuPriceOverrides(
      menusInForce(isBefore ? this.menusOf(at) : this.menus, at, this.desk.catalogue.timeZone),
    ).get(record.id);
    const options = this.options(sold.optionGroups, request.selectedOptions ?? []);
    const priced = applyMenuPrice(sold, serviceMode, override);
    const base = effectivePriceOf(priced);
    // The tier difference is added per unit, after the options. A base of 10, options of 1.50 and
    // a difference of -0.50 give 11. The result is rounded again and kept from going below zero
    // when the line is built.
    const unit = round2(base + options.surcharge) + tierPriceDelta(sold, serviceMode, override, request.quantity);
    // The price without the offer: in happy hour it is still in `price`, otherwise in
    // `originalPrice`, which is undefined when nothing is on offer.
    const usual = priced.isHappyHour ? priced.price : priced.originalPrice;
    // A price set by a menu is not an offer, so nothing is recorded then. A usual price of 12
    // against a base of 9 records 3, options left aside.
    const offerUnitAmount = override === undefined && usual !== undefined ? round2(usual - base) : 0;

    // The common line goes first because it sets the product and category to null; the keys after
    // it replace them.
    return {
      ...this.line(request, record.name, Math.max(0, round2(unit)), record.vatRate),
      ...(offerUnitAmount > 0
        ? { offerUnitAmount, ...definedOnly({ offerId: sold.offerId, offerName: sold.priceLabel ?? undefined }) }
        : {}),
      productId: record.id,
      categoryId: record.categoryId,
      ...(options.lines.length > 0 ? { selectedOptions: options.lines } : {}),
      ...keptIngredients(sold.optionGroups, request.selectedOptions ?? []),
    };
  }

  /**
   * With no product id, the line has no category when deals and group discounts are worked out
   * later.
   */
  custom(request: CustomLineRequest): OrderLine {
    const { defaultVatRate } = menuSettings(this.desk.store, this.desk.restaurantId);

    // An empty name also gets the default, hence `||`.
    return {
      ...this.line(request, request.name || "Article divers", round2(request.price), defaultVatRate),
      productId: null,
      categoryId: null,
    };
  }

  private combo(request: ProductLineRequest, comboId: string): OrderLine {
    const combo = this.desk.kinds.combos.find(this.desk.restaurantId, comboId);
    if (!combo) throw new ApiError(400, "PRODUCT_NOT_FOUND", "Une formule de la commande n'existe plus dans la carte.");

    // Choices are checked before anything is added up, so one that no longer fits the combo
    // rejects the whole line.
    const selections = (request.comboSelections ?? []).map((choice) => this.comboChoice(combo, choice));
    const dishes = selections.map(({ productId, extraPrice, options }) => {
      const product = this.desk.catalogue.product(productId);
      // A dish's supplement and its options count on top of the combo price: 15 with a supplement
      // of 2 and an option of 1.50 comes to 18.50.
      const extra = extraPrice + options.reduce((sum, option) => sum + option.price, 0);
      return { vatRate: product?.vatRate, menuPrice: product?.price ?? 0, extra };
    });
    const price = round2(combo.price + dishes.reduce((sum, { extra }) => sum + extra, 0));
    // Dishes may carry different rates. The first part gives the line its rate, and the parts are
    // stored only when there are several.
    const taxParts = comboTaxes(combo.price, dishes);

    return {
      ...this.line(request, combo.name, price, taxParts[0]?.rate ?? combo.vatRate ?? DEFAULT_VAT),
      ...(taxParts.length > 1 ? { taxParts } : {}),
      productId: combo.id,
      categoryId: combo.categoryId ?? null,
      comboMenuId: combo.id,
      selectedOptions: selections,
    };
  }

  /**
   * The supplement comes from the combo's own step, not from the request. The same error covers a
   * step, a dish or a product that is gone.
   */
  private comboChoice(
    combo: ComboRecord,
    choice: NonNullable<ProductLineRequest["comboSelections"]>[number],
  ): OrderComboSelection {
    const step = combo.steps.find(({ id }) => id === choice.stepId);
    const offered = step?.products.find(({ productId }) => productId === choice.productId);
    const record = offered && this.desk.catalogue.product(offered.productId);
    if (!step || !offered || !record)
      throw new ApiError(400, "COMBO_INVALID", "Une formule de la commande a changé : composez-la à nouveau.");

    const { optionGroups } = this.desk.catalogue.sold(record, this.moment.at);

    return {
      stepId: step.id,
      stepName: step.name,
      productId: record.id,
      productName: record.name,
      extraPrice: offered.extraPrice,
      options: this.options(optionGroups, choice.selectedOptions ?? []).lines,
      ...keptIngredients(optionGroups, choice.selectedOptions ?? []),
    };
  }

  /**
   * Expects a menu price that is already final for one unit. A "paid" sale replaces it with what
   * was paid offline, while the name and tax rate stay those passed in.
   */
  private line(
    request: ProductLineRequest | CustomLineRequest,
    name: string,
    menuPrice: number,
    taxRate: number,
  ): OrderLine {
    const price =
      this.moment.prices === "paid" && "offline" in request && request.offline
        ? round2(request.offline.price)
        : menuPrice;
    const isHeld = request.isHeld === true;
    const discount = "lineDiscount" in request ? request.lineDiscount : undefined;
    // Zero is reserved for a line that waits to be called. A requested delay of 0 becomes
    // undefined and is not stored, while 15 stays 15.
    const holdDelayMinutes = request.waitsForCall ? 0 : request.holdDelayMinutes || undefined;
    const delay = holdDelayMinutes === undefined ? {} : { holdDelayMinutes };
    // A line is either held or fired: a delay sent with a line that is not held is dropped.
    const whenCooked = isHeld ? { isHeld, ...delay } : { firedAt: this.moment.at.toISOString() };

    return {
      id: randomUUID(),
      productId: null,
      productName: name,
      categoryId: null,
      quantity: request.quantity,
      grossUnitPrice: price,
      unitPrice: price,
      subtotal: 0,
      taxRate,
      discountAmount: 0,
      formulaAmount: 0,
      groupAmount: 0,
      ...(discount ? { lineDiscount: discount } : {}),
      ...whenCooked,
      ...(request.courseNumber ? { courseNumber: request.courseNumber } : {}),
      ...(request.note ? { note: request.note } : {}),
    };
  }

  /** Options keep the order in which they came; what each costs depends on the whole group. */
  private options(groups: readonly SoldOptionGroup[], chosen: readonly ChosenOption[]): PricedOptions {
    // Options are gathered per group for pricing, while `places` remembers where each came in the
    // request. Choices A1, B1, A2 give places A/0, B/0, A/1, from which the original order is
    // rebuilt.
    const selection: Record<string, SelectedOption[]> = {};
    const places: Array<{ groupId: string; index: number; catalogId: string | null } | OrderOption> = [];

    for (const choice of chosen) {
      const group = groups.find(({ items }) => items.some(({ id }) => id === choice.id));
      const item = group?.items.find(({ id }) => id === choice.id);

      // These stay out of `selection`, so they cost nothing and don't affect what the others in
      // their group cost.
      if (choice.removed || !group || !item) {
        // An option that left the menu meanwhile still tells the kitchen what was ordered.
        places.push({
          id: choice.id,
          name: choice.removed && item ? `Sans ${item.name}` : (choice.name ?? "Option"),
          price: 0,
          groupName: group?.name ?? null,
          ...(choice.removed ? { removed: true } : {}),
        });
        continue;
      }

      const list = (selection[group.id] ??= []);
      // The length is read before the push, so it is the index that the option is about to take.
      places.push({ groupId: group.id, index: list.length, catalogId: item.catalogId });
      list.push(this.composed(toOptionSelection(group, item), choice));
    }

    // The lookup by index below relies on priced options keeping their order within each group.
    const priced = priceOptionSelections(groups, selection);

    return {
      surcharge: optionsSurcharge(groups, selection),
      lines: places.map((place) => {
        // Entries without a group id were completed above and pass through unchanged.
        if (!("groupId" in place)) return place;
        const {
          groupId: _group,
          subOptions,
          removed: _removed,
          ...option
        } = (priced[place.groupId] ?? [])[place.index] as SelectedOption;

        return {
          ...option,
          isDefault: option.isDefault ?? false,
          ...(place.catalogId ? { catalogId: place.catalogId } : {}),
          ...(subOptions ? { subOptions } : {}),
        };
      }),
    };
  }

  /** An option that is itself a product carries the price of its own options. */
  private composed(option: SelectedOption, { subOptions }: ChosenOption): SelectedOption {
    // Without choices of its own, or when the linked product is gone, the option keeps its plain
    // name and price.
    const linked = subOptions?.length && option.productId ? this.desk.catalogue.product(option.productId) : undefined;
    if (!linked || !subOptions) return option;
    // Calls back into `options`, so nested choices are priced by the same rules, as deep as the
    // request goes.
    const inner = this.options(this.desk.catalogue.sold(linked, this.moment.at).optionGroups, subOptions);

    // This happens before the group is priced, so its rules see the full price: an option of 2
    // with inner options of 1.50 enters as 3.50.
    return {
      ...option,
      name: `${option.name} · ${inner.lines.map(({ name }) => name).join(", ")}`,
      price: round2(option.price + inner.surcharge),
      // Whole: an order that is changed later is priced from them again.
      subOptions: inner.lines.map(({ id = "", name, price, removed, subOptions: further }) => ({
        id,
        name,
        price,
        ...(removed ? { removed } : {}),
        ...(further ? { subOptions: further } : {}),
      })),
    };
  }
}
