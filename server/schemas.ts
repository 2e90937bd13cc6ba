import { DISCOUNTED_ORDERS } from "./cash/discountedOrders";
import { GIVEN_AWAY_SCHEMA } from "./cash/givenAway";
import { SOLD_ORDERS } from "./cash/soldOrders";
import { ORDERS_OF_CUSTOMERS_SCHEMA } from "./customers/ordersOf";
import { CUSTOMER_SEARCH_SCHEMA } from "./customers/search";
import { JOURNAL_SCHEMA } from "./fiscal/journal";
import { LOYALTY_SCHEMA } from "./orders/money/loyalty";
import { UNPAID_SCHEMA } from "./orders/money/unpaid";
import { ORDER_SEARCH_SCHEMA } from "./orders/search";
import { STATISTICS_SCHEMA } from "./stats/ledger";
import { VISITS_SCHEMA } from "./stats/visits";
import { TRACES_SCHEMA } from "./team/activity";

/**
 * The tables and indexes of all subjects, made at the start: whoever looked at something first would otherwise wait
 * until its index is made.
 */
export const SCHEMAS = [
  JOURNAL_SCHEMA,
  ORDER_SEARCH_SCHEMA,
  CUSTOMER_SEARCH_SCHEMA,
  ORDERS_OF_CUSTOMERS_SCHEMA,
  GIVEN_AWAY_SCHEMA,
  UNPAID_SCHEMA,
  LOYALTY_SCHEMA,
  TRACES_SCHEMA,
  STATISTICS_SCHEMA,
  VISITS_SCHEMA,
];

/** Made anew where another version of the program copied otherwise. */
export const ORDER_COPIES = [SOLD_ORDERS, DISCOUNTED_ORDERS];
