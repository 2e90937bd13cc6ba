import { readTableNote } from "@/core/orders/texts/tableNote";

/** What is read of the floor plan: its tables. */
interface Floor {
  tables: ReadonlyArray<{ id: string; name: string }>;
}

/** The address of the table that an order's kitchen note begins with ("Table 12 — …"); nothing for other notes. */
export function tableLinkFromKitchenNote(note: string | null | undefined, { tables }: Floor): string | undefined {
  const name = readTableNote(note).tableName?.toLowerCase();
  if (!name) return undefined;
  const table = tables.find((candidate) => candidate.name.trim().toLowerCase() === name);
  return table ? `/tables/${table.id}` : "/tables";
}
