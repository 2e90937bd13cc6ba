/*
 * Reads one restaurant's menu and works out what each product costs and offers at a given moment.
 * `sold` is the centre: it asks `reduction` for the best price among happy hour, promo, offers and
 * daily specials, and `groupsOf` for the options, then joins both into one product. Lists are
 * loaded on first use and kept in the instance, so later products reuse them. With `now` given,
 * option groups, offers and specials go through `recordsAt` for the moment asked about, while
 * products and categories are read as they stand.
 */
import { round2 } from "@/core/lib/money";
import { isProductAvailable } from "@/core/menu/availability";
import type { Product } from "@/core/menu/menu";
import { wallClockOf } from "@/core/time";
import { zonedDayTime } from "@/pricing/formulas";
import { isOfferOn, isSlotOpen, type WeeklySlot } from "@/pricing/offerHours";
import { optionItemPrice } from "@/pricing/options";
import { specialPriceOf } from "@/pricing/productPrice";
import { definedOnly } from "../kernel/definedOnly";
import type { Store } from "../kernel/store";
import type {
  CategoryRecord,
  DailySpecialRecord,
  Kinds,
  OfferRecord,
  OptionGroupRecord,
  OptionItemRecord,
  ProductRecord,
  StockState,
} from "../model";
import { businessSettings } from "../settings/business";
import { recordsAt } from "./formerPrices";

/** An option as the till sells it, with the shared ingredient whose stock it uses. */
type SoldOptionItem = Product["optionGroups"][number]["items"][number] & { catalogId: string | null };
export type SoldOptionGroup = Omit<Product["optionGroups"][number], "items"> & { items: SoldOptionItem[] };

/** A product with the price of the moment. The menu of the tills and the pricing of orders both read this. */
export type SoldProduct = Omit<Product, "optionGroups" | "stock"> & {
  vatRate: number;
  categoryLinks: ProductRecord["categoryLinks"];
  optionGroups: SoldOptionGroup[];
  stock?: StockState;
  /** The offer whose price this is. */
  offerId?: string;
};

/**
 * One price that could replace the product's own. The source decides how `sold` shows it, and only
 * offers carry an offerId.
 */
interface Reduction {
  price: number;
  source: "promo" | "happy-hour";
  label: string | null;
  badge?: string;
  offerId?: string;
}

/**
 * The menu of one restaurant, read as it is needed: pricing an order touches a few products of thousands.
 * It lives as long as one call, so it never shows an old menu.
 */
export class Catalogue {
  readonly timeZone: string;
  /**
   * Null marks an id that was looked for and not found, so it is not searched again; undefined
   * means nobody has asked yet.
   */
  private readonly products = new Map<string, ProductRecord | null>();
  private categoriesById: Map<string, CategoryRecord> | undefined;
  private groupsById: Map<string, OptionGroupRecord> | undefined;
  private shared: Map<string, boolean> | undefined;
  private offerList: OfferRecord[] | undefined;
  private specialList: DailySpecialRecord[] | undefined;

  constructor(
    private readonly store: Store,
    private readonly kinds: Kinds,
    private readonly restaurantId: string,
    /** Where prices of some minutes ago are asked for as well. */
    private readonly now?: Date,
  ) {
    this.timeZone = businessSettings(store, restaurantId).timeZone;
  }

  product(id: string): ProductRecord | undefined {
    let found = this.products.get(id);

    if (found === undefined) {
      // A removed product is still found here, so a record that names it by id keeps its name and
      // price.
      found =
        this.kinds.products.find(this.restaurantId, id) ??
        this.kinds.removedProducts.find(this.restaurantId, id) ??
        null;
      this.products.set(id, found);
    }

    return found ?? undefined;
  }

  get categories(): Map<string, CategoryRecord> {
    this.categoriesById ??= new Map(
      this.kinds.categories.list(this.restaurantId).map((category) => [category.id, category]),
    );
    return this.categoriesById;
  }

  get optionGroups(): Map<string, OptionGroupRecord> {
    // A Map keeps the order of insertion, so sorting here also fixes the order in which `groupsOf`
    // adds the groups of categories.
    this.groupsById ??= new Map(
      this.kinds.optionGroups
        .list(this.restaurantId)
        .sort((a, b) => a.order - b.order)
        .map((group) => [group.id, group]),
    );
    return this.groupsById;
  }

  /** The categories that list a product themselves. */
  directCategories(product: Pick<ProductRecord, "categoryId" | "categoryLinks">): string[] {
    // The main category comes first, duplicates fall away through the Set, and an empty category
    // id is dropped.
    return [...new Set([product.categoryId, ...product.categoryLinks.map((link) => link.categoryId)])].filter(Boolean);
  }

  /** The same with everything above them: a formula on drinks takes a soda. */
  categoriesWithAncestors(product: Pick<ProductRecord, "categoryId" | "categoryLinks">): string[] {
    const ids = new Set<string>();

    for (const direct of this.directCategories(product)) {
      let id: string | null | undefined = direct;

      // Climbs from parent to parent. Stopping at an id already seen avoids walking a shared
      // branch twice, and also ends the loop if categories name each other as parents.
      while (id && !ids.has(id)) {
        ids.add(id);
        id = this.categories.get(id)?.parentId;
      }
    }

    return [...ids];
  }

  /** As they were at a moment: what a customer was told of an option holds like every price. */
  private optionGroupsAt(at: Date): ReadonlyMap<string, OptionGroupRecord> {
    // Without `now`, or for a moment that is not in the past, the current groups are the answer
    // and no former ones are looked up.
    if (!this.now || at >= this.now) return this.optionGroups;
    const groups = recordsAt(this.store, this.restaurantId, "options", [...this.optionGroups.values()], at, this.now);
    return new Map(groups.map((group) => [group.id, group]));
  }

  /** The groups of the product itself in its order, then those of its categories. */
  groupsOf(product: ProductRecord, at?: Date): OptionGroupRecord[] {
    const categories = this.directCategories(product);
    const groups = at ? this.optionGroupsAt(at) : this.optionGroups;
    // The product's own ids go in first and a Set keeps first positions: with own groups B, A and
    // category groups A, C the result is B, A, C.
    const ids = new Set(product.optionGroupIds);
    for (const group of groups.values()) if (group.categoryIds.some((id) => categories.includes(id))) ids.add(group.id);
    // An id whose group no longer exists is left out instead of failing.
    return [...ids].map((id) => groups.get(id)).filter((group) => group !== undefined);
  }

  isOpen(record: WeeklySlot, at: Date): boolean {
    return isSlotOpen(record, at, this.timeZone);
  }

  sold(product: ProductRecord, at: Date): SoldProduct {
    const reduction = this.reduction(product, at);
    // The price of a happy hour stands beside the product's own, and formulas take it; an offer stays out of them.
    const offer = reduction?.source === "promo" ? reduction : undefined;

    // With a price of 10, an offer of 8 gives price 8, originalPrice 10 and effectivePrice 8. A
    // happy hour of 7 leaves price at 10 and sets only effectivePrice to 7. Without a reduction
    // neither extra field is present, so readers must fall back to price.
    return {
      id: product.id,
      name: product.name,
      description: product.description,
      price: offer?.price ?? product.price,
      takeawayPrice: product.takeawayPrice,
      vatRate: product.vatRate,
      ...(product.barcode ? { barcode: product.barcode } : {}),
      image: product.image,
      categoryId: product.categoryId,
      categoryLinks: product.categoryLinks,
      active: product.active,
      allergens: product.allergens,
      priceLabel: reduction?.label ?? null,
      tieredPricing: product.tieredPricing,
      ...(offer
        ? { originalPrice: product.price, ...definedOnly({ offerBadge: offer.badge, offerId: offer.offerId }) }
        : {}),
      ...(reduction
        ? {
            effectivePrice: reduction.price,
            priceSource: reduction.source,
            isHappyHour: reduction.source === "happy-hour",
          }
        : {}),
      ...(product.stock ? { stock: product.stock } : {}),
      optionGroups: this.groupsOf(product, at).map((group) => ({
        id: group.id,
        name: group.name,
        type: group.type,
        minSelect: group.minSelect,
        maxSelect: group.maxSelect,
        freeCount: group.freeCount,
        maxQtyPerItem: group.maxQtyPerItem,
        items: group.items
          .filter((item) => item.active)
          .sort((a, b) => a.order - b.order)
          .map((item) => ({
            id: item.id,
            name: item.name,
            price: optionItemPrice(item, item.productId ? this.product(item.productId) : undefined),
            maxQuantity: item.maxQuantity,
            isDefault: item.isDefault,
            image: item.image,
            productId: item.productId,
            catalogId: item.catalogId,
            isAvailable: this.isOptionAvailable(item, at),
          })),
      })),
    };
  }

  /**
   * An option can be stopped in three places: by its own flag, by the shared ingredient it uses,
   * or by the stock of the product it stands for. One of them is enough.
   */
  private isOptionAvailable(item: OptionItemRecord, at: Date): boolean {
    if (item.isAvailable === false) return false;

    if (item.catalogId) {
      this.shared ??= new Map(
        this.kinds.optionCatalog
          .list(this.restaurantId)
          .map(({ id, active, stock: quantity, isAvailable, temporaryUnavailableUntil }) => [
            id,
            isProductAvailable({ active, stock: { quantity, isAvailable, temporaryUnavailableUntil } }, at),
          ]),
      );
      // Compared with false on purpose: an ingredient missing from the list gives undefined and
      // does not block the option.
      if (this.shared.get(item.catalogId) === false) return false;
    }

    const product = item.productId ? this.product(item.productId) : undefined;
    // Only the stock is handed over, so the product's own active flag plays no part in this check.
    return !product || isProductAvailable({ stock: product.stock }, at);
  }

  /** The lowest of the prices that apply at this moment, when it is below the product's own. */
  private reduction(product: ProductRecord, at: Date): Reduction | undefined {
    const candidates: Reduction[] = [];

    if (product.happyHourEnabled && typeof product.happyHourPrice === "number") {
      const window = {
        availableFrom: product.happyHourFrom ?? null,
        availableTo: product.happyHourTo ?? null,
        availableDays: product.happyHourDays ?? [],
      };
      const label = product.happyHourLabel ?? "Happy hour";
      if (this.isOpen(window, at))
        candidates.push({ price: product.happyHourPrice, source: "happy-hour", label, badge: label });
    }

    if (product.isPromo && typeof product.promoPrice === "number")
      candidates.push({ price: product.promoPrice, source: "promo", label: "Promo" });

    for (const offer of this.offersFor(product, at)) {
      // A percentage is capped at 100: 25 % of 12 takes off 3 and leaves 9, while 150 % takes off
      // 12. Other types take off a fixed amount, and a missing value counts as 0.
      const off =
        offer.discountType === "PERCENT"
          ? (product.price * Math.min(100, offer.discountValue ?? 0)) / 100
          : (offer.discountValue ?? 0);

      // A fixed discount larger than the price stops at 0: 15 off 12 makes the product free, not
      // negative.
      candidates.push({
        price: round2(Math.max(0, product.price - off)),
        source: "promo",
        label: offer.name,
        badge: offer.badgeText ?? offer.name,
        offerId: offer.id,
      });
    }

    for (const special of this.specialsFor(product, at)) {
      candidates.push({
        price: specialPriceOf(product.price, special),
        source: "promo",
        label: special.badge ?? "Plat du jour",
        badge: special.badge ?? "Plat du jour",
      });
    }

    // Equal to the product's price is no reduction, so an offer of 0 drops out here. The sort is
    // stable: at the same price happy hour wins over promo, promo over offers, and offers over
    // daily specials.
    return candidates.filter(({ price }) => price >= 0 && price < product.price).sort((a, b) => a.price - b.price)[0];
  }

  private isOffered(product: ProductRecord, { productIds, categoryIds }: OfferRecord): boolean {
    // An offer that names neither products nor categories covers the whole menu. Otherwise one
    // match is enough, and a category also covers the products of those below it.
    const isForAll = productIds.length === 0 && categoryIds.length === 0;

    return (
      isForAll ||
      productIds.includes(product.id) ||
      this.categoriesWithAncestors(product).some((id) => categoryIds.includes(id))
    );
  }

  /**
   * The list is loaded once, but the moment and the product are tested on each call, as both can
   * differ between calls.
   */
  private offersFor(product: ProductRecord, at: Date): OfferRecord[] {
    this.offerList ??= this.kinds.offers.list(this.restaurantId);
    const offers = this.now
      ? recordsAt(this.store, this.restaurantId, "offer", this.offerList, at, this.now)
      : this.offerList;
    // An offer without a discountType has no price to give and is passed over, even while it is
    // active and in its hours.
    const isInForce = (offer: OfferRecord) => offer.active && offer.discountType && isOfferOn(offer, at, this.timeZone);

    return offers.filter((offer) => isInForce(offer) && this.isOffered(product, offer));
  }

  private specialsFor(product: ProductRecord, at: Date): DailySpecialRecord[] {
    this.specialList ??= this.kinds.dailySpecials.list(this.restaurantId);
    const specials = this.now
      ? recordsAt(this.store, this.restaurantId, "special", this.specialList, at, this.now)
      : this.specialList;
    const own = specials.filter((special) => special.isActive && special.productId === product.id);
    // Most products have no special, so the date in the restaurant's time zone is worked out only
    // for those that do.
    if (own.length === 0) return own;

    const { day } = zonedDayTime(at, this.timeZone);
    const date = wallClockOf(at, this.timeZone).date;
    // A date takes precedence over a weekday: a special with both applies on that one day only.
    // The first ten characters are the calendar day, compared with the day at the restaurant.
    return own.filter((special) => (special.date ? special.date.slice(0, 10) === date : special.dayOfWeek === day));
  }
}
