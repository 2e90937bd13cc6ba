import { DISCOUNTED_ORDERS } from "../cash/discountedOrders";
import { SOLD_ORDERS } from "../cash/soldOrders";
import { indexCustomer } from "../customers/search";
import type { Store } from "../kernel/store";
import { recordVisit } from "../stats/visits";
import {
  type CustomerGroupRecord,
  type CustomerRecord,
  type LoyaltyAccountRecord,
  type LoyaltyTransactionRecord,
  phoneDigits,
} from "./customers";
import type { DecorRecord, RoomRecord, TableRecord } from "./floor";
import type {
  CategoryRecord,
  ComboRecord,
  DailySpecialRecord,
  FormulaRecord,
  MenuRecord,
  OfferRecord,
  OptionCatalogRecord,
  OptionGroupRecord,
  OptionMovementRecord,
  ProductRecord,
  StockMovementRecord,
  SupplierRecord,
  UpsellRuleRecord,
} from "./menu";
import {
  type CreditNoteRecord,
  type DeliveryZoneRecord,
  type OrderRecord,
  type PaymentRecord,
  soldAt,
  type TraceRecord,
} from "./orders";
import type { ReservationRecord } from "./reservations";

export * from "./customers";
export * from "./floor";
export * from "./menu";
export * from "./orders";
export * from "./reservations";

/**
 * The kinds of record that several families of endpoints read and write. A kind used by one family alone stays with
 * that family. Amounts are in the restaurant's currency, to the cent; moments are ISO texts in UTC.
 */
export function kinds(store: Store) {
  return {
    products: store.kind<ProductRecord>("product", {
      ref: (product) => product.barcode,
      state: (product) => product.categoryId,
      label: "Produit",
    }),
    /** Deleted products. An offline sale that names one is still priced, and old orders keep their category. */
    removedProducts: store.kind<ProductRecord>("removed-product"),
    categories: store.kind<CategoryRecord>("category", { state: (category) => category.parentId, label: "Catégorie" }),
    optionGroups: store.kind<OptionGroupRecord>("option-group", { label: "Groupe d'options" }),
    optionCatalog: store.kind<OptionCatalogRecord>("option-catalog", { label: "Option" }),
    combos: store.kind<ComboRecord>("combo", { label: "Formule" }),
    formulas: store.kind<FormulaRecord>("formula", { label: "Formule" }),
    menus: store.kind<MenuRecord>("menu", { label: "Menu" }),
    offers: store.kind<OfferRecord>("offer", { label: "Offre" }),
    dailySpecials: store.kind<DailySpecialRecord>("daily-special", { label: "Plat du jour" }),
    deliveryZones: store.kind<DeliveryZoneRecord>("delivery-zone", { label: "Zone de livraison" }),
    upsellRules: store.kind<UpsellRuleRecord>("upsell-rule", { label: "Suggestion" }),
    suppliers: store.kind<SupplierRecord>("supplier", { label: "Fournisseur" }),
    stockMovements: store.kind<StockMovementRecord>("stock-movement", { state: (movement) => movement.productId }),
    optionMovements: store.kind<OptionMovementRecord>("option-movement", { state: (movement) => movement.catalogId }),
    customers: store.kind<CustomerRecord>("customer", {
      ref: (customer) => phoneDigits(customer.phone),
      state: (customer) => customer.customerGroupId,
      label: "Client",
      written: (restaurantId, customer) => indexCustomer(store, restaurantId, customer),
    }),
    customerGroups: store.kind<CustomerGroupRecord>("customer-group", { label: "Groupe client" }),
    loyaltyAccounts: store.kind<LoyaltyAccountRecord>("loyalty-account", {
      ref: (account) => phoneDigits(account.phone),
      label: "Compte fidélité",
    }),
    loyaltyTransactions: store.kind<LoyaltyTransactionRecord>("loyalty-transaction", {
      state: (transaction) => transaction.accountId,
    }),
    /** Found again by the key of their creation; listed by status. */
    orders: store.kind<OrderRecord>("order", {
      ref: (order) => order.idempotencyKey,
      state: (order) => order.status,
      label: "Commande",
      written: (restaurantId, order) => {
        recordVisit(store, restaurantId, order);
        SOLD_ORDERS.record(store, restaurantId, order);
        DISCOUNTED_ORDERS.record(store, restaurantId, order);
      },
    }),
    /** `state` is the order: `payments.list(restaurantId, { state: orderId })`. By time: `{ from, to }`. */
    payments: store.kind<PaymentRecord>("payment", { state: (leg) => leg.orderId, at: soldAt }),
    creditNotes: store.kind<CreditNoteRecord>("credit-note", {
      ref: (note) => note.code,
      state: (note) => note.status,
      label: "Avoir",
    }),
    /** `state` is the order. The activity of a member is read by time. */
    traces: store.kind<TraceRecord>("trace", { state: (trace) => trace.orderId, at: (trace) => trace.at }),
    rooms: store.kind<RoomRecord>("floor-room", { label: "Salle" }),
    tables: store.kind<TableRecord>("floor-table", { state: (table) => table.roomId, label: "Table" }),
    decor: store.kind<DecorRecord>("floor-decor", { state: (item) => item.roomId, label: "Élément" }),
    /** By the moment they are for: `{ from, to }`. */
    reservations: store.kind<ReservationRecord>("reservation", {
      ref: (reservation) => phoneDigits(reservation.customerPhone),
      at: (reservation) => reservation.date,
      label: "Réservation",
    }),
  };
}

export type Kinds = ReturnType<typeof kinds>;
