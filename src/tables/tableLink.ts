import { readTableNote, tableKey } from "@/core/orders/texts/tableNote";

/** What is read of the floor plan: its tables. */
interface Floor {
  tables: ReadonlyArray<{ id: string; name: string }>;
}

/** The address of the table that an order's kitchen note begins with ("Table 12 — …"); nothing for other notes. */
export function tableLinkFromKitchenNote(note: string | null | undefined, { tables }: Floor): string | undefined {
  const { tableName } = readTableNote(note);
  if (!tableName) return undefined;
  const table = tables.find(({ name }) => tableKey(name) === tableKey(tableName));
  return table ? `/tables/${table.id}` : "/tables";
}
