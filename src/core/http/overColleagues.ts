import { type Edit, overCurrent } from "@/core/lib/edits";
import { asRecord } from "@/core/lib/json";
import { askAdditions } from "./client";

/** Reads the record that is being saved, as the server has it now, with its fields named as a save names them. */
export type ReadNow = () => Promise<object | undefined>;

/**
 * A plain server takes an edited record whole. What was not edited here may have been read hours ago: it goes as the
 * server has it now, or the price that a colleague has changed since would be the old one again. Our back end sees to
 * that by itself.
 */
export async function overColleagues<Fields extends object>(
  edit: Edit<Fields>,
  readNow: ReadNow,
): Promise<Edit<Fields>> {
  const { ours, ...fields } = edit;
  const startedFrom = ours?.startedFrom;
  if (!startedFrom || (await askAdditions())) return edit;

  // Who cannot read it saves what the screen shows.
  const now = asRecord(await readNow().catch(() => undefined));
  const known = Object.fromEntries(Object.entries(startedFrom).filter(([field]) => now[field] !== undefined));
  return { ...edit, ...overCurrent({ ...fields, startedFrom: known }, now) };
}
