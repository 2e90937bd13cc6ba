import { GIVEN_AWAY_SCHEMA } from "./cash/givenAway";
import { ORDERS_OF_CUSTOMERS_SCHEMA } from "./customers/ordersOf";
import { CUSTOMER_SEARCH_SCHEMA } from "./customers/search";
import { JOURNAL_SCHEMA } from "./fiscal/journal";
import type { Row } from "./kernel/database";
import type { Store } from "./kernel/store";
import { LOYALTY_SCHEMA } from "./orders/money/loyalty";
import { UNPAID_SCHEMA } from "./orders/money/unpaid";
import { ORDER_SEARCH_SCHEMA } from "./orders/search";
import { STATISTICS_SCHEMA } from "./stats/ledger";
import { TRACES_SCHEMA } from "./team/activity";

/** The tables and indexes of all subjects: whoever looked at something first would otherwise wait until its index is made. */
const SCHEMAS = [JOURNAL_SCHEMA, ORDER_SEARCH_SCHEMA, CUSTOMER_SEARCH_SCHEMA, ORDERS_OF_CUSTOMERS_SCHEMA, GIVEN_AWAY_SCHEMA, UNPAID_SCHEMA, LOYALTY_SCHEMA, TRACES_SCHEMA, STATISTICS_SCHEMA];

/** Makes what this version needs and the data file does not have yet. With years of sales that takes minutes, so it says how far it is. */
export function makeTables(store: Store): void {
  const names = store.db.prepare("SELECT name FROM sqlite_master").all() as Row[];
  const known = new Set(names.map(({ name }) => name));
  const missing = SCHEMAS.flatMap((schema) => schema.split(";")).filter((statement) => {
    const [, name] = /IF NOT EXISTS (\w+)/.exec(statement) ?? [];
    return name !== undefined && !known.has(name);
  });
  const hasData = store.db.prepare("SELECT 1 FROM records LIMIT 1").get() !== undefined;
  missing.forEach((statement, index) => {
    if (hasData) console.log(`Preparing the data for this version: step ${index + 1} of ${missing.length}. The till opens when it is done.`);
    store.db.exec(statement);
  });
}
