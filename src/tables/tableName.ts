import { bareTableName } from "@/core/orders/texts/tableNote";
import { tr } from "@/i18n";
import { tableStore } from "@/tables/store/tableStore";

/** What the plan calls a table; undefined once it is gone from there. */
export const tableNameOf = (tableId: string): string | undefined =>
  tableStore.getState().tables.find(({ id }) => id === tableId)?.name;

/** With the word, and once: a title, or a line of a list that is not about tables. */
export const tableTitle = (name: string): string => tr("Table {{p0}}", { p0: bareTableName(name) });

/** For texts that say "la commande …": with a bare "5", somebody would look for the ticket of order 5. */
export const tableLabel = (name: string): string =>
  /^\d/.test(name.trim()) ? tr("Table {{p0}}", { p0: name.trim() }) : name;

/** What messages call a table of the plan. */
export const labelOfTable = (tableId: string): string => tableLabel(tableNameOf(tableId) ?? "");
