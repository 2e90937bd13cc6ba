import type { z } from "zod";
import { overOthers } from "@/core/lib/edits";
import type { JsonRecord } from "@/core/lib/json";
import type { Kind, StoredRecord } from "./store";

/** The body of an edit: any of the fields, and what the lists among them were when the person began. */
export const editOf = <Shape extends z.core.$ZodLooseShape>(fields: z.ZodObject<Shape>) => fields.partial().extend({ startedFrom: fields.partial().optional() });

/** The edited fields as they are saved. What others have put into a list, or taken out of it, since the person read it stays so. */
export function overCurrent<Fields extends { startedFrom?: object | undefined }>({ startedFrom, ...changes }: Fields, current: object): Omit<Fields, "startedFrom"> {
  const merged = Object.entries(startedFrom ?? {})
    .filter(([field]) => field in changes)
    .map(([field, before]) => [field, overOthers(before, (changes as JsonRecord)[field], (current as JsonRecord)[field])]);
  return { ...changes, ...Object.fromEntries(merged) };
}

/** Saves an edit of a record whose fields are stored as they are sent. */
export const patchOver = <T extends StoredRecord>(kind: Kind<T>, restaurantId: string, id: string | undefined, edit: Partial<T> & { startedFrom?: object | undefined }): T => {
  const before = kind.get(restaurantId, id ?? "");
  return kind.patch(restaurantId, before.id, overCurrent(edit, before) as Partial<T>);
};
