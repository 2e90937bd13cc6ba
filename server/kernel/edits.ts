import { z } from "zod";
import { overCurrent } from "@/core/lib/edits";
import { asRecord, isRecord, isSameJson } from "@/core/lib/json";
import type { Kind, StoredRecord } from "./store";

export { overCurrent } from "@/core/lib/edits";

/**
 * A till sends the whole record, and beside it what the person started from. What they left as it was is taken out
 * before the body is checked: it undoes no colleague's change, and needs no right.
 */
export const onlyEdited = (body: unknown): unknown =>
  isRecord(body) && isRecord(body.startedFrom) ? editedParts(body, body.startedFrom) : body;

/** The same for a record inside the body whose parts are each saved whole: the days of a week. */
export const editedParts = <Parts extends object>(parts: Parts | undefined, startedFrom: unknown): Partial<Parts> => {
  const before = asRecord(startedFrom);

  return Object.fromEntries(
    Object.entries(parts ?? {}).filter(
      ([part, value]) => !(Object.hasOwn(before, part) && isSameJson(before[part], value)),
    ),
  ) as Partial<Parts>;
};

/**
 * The body of an edit: any of the fields, and what they were when the person began. A start that would not be accepted
 * today is none.
 */
export function editOf<Shape extends z.core.$ZodLooseShape>(fields: z.ZodObject<Shape>) {
  const partial = fields.partial();
  const starts = z.object(
    Object.fromEntries(
      Object.entries<z.ZodType>(partial.shape).map(([field, schema]) => [field, schema.catch(undefined)]),
    ),
  );

  return partial.extend({ startedFrom: (starts as unknown as typeof partial).optional() });
}

/** Saves an edit of a record whose fields are stored as they are sent. */
export const patchOver = <T extends StoredRecord>(
  kind: Kind<T>,
  restaurantId: string,
  id: string | undefined,
  edit: Partial<T> & { startedFrom?: object | undefined },
): T => {
  const before = kind.get(restaurantId, id ?? "");
  return kind.patch(restaurantId, before.id, overCurrent(edit, before) as Partial<T>);
};
