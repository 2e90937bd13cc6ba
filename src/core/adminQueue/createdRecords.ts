import { businessStore } from "@/core/business/businessStore";
import { getClient } from "@/core/http/client";
import { OutcomeUnknown } from "@/core/http/doOnce";
import { readFailure } from "@/core/http/failures";
import { asRecord, type JsonRecord, toNumber } from "@/core/lib/json";
import { wallClockOf } from "@/core/time/businessDay";
import { listCreatedIds } from "./adminOfflineDb";

/** Where a server lists what is posted to some address. */
interface Listing {
  /** Its one group, where it has one, is the id of the record that the new one is `inside`. */
  posted: RegExp;
  /** Another address than the one that was posted to. */
  path?: string;
  params?: (body: JsonRecord) => object;
  list: string;
  inside?: string;
  /** What tells the record from others. */
  by: readonly string[];
}

const ROOMS = "/api/admin/floor/rooms";

const LISTINGS: readonly Listing[] = [
  { posted: /\/categories$/, list: "categories", by: ["name", "parentId"] },
  { posted: /\/products$/, list: "products", by: ["name", "categoryId"] },
  { posted: /\/menus$/, list: "menus", by: ["name"] },
  { posted: /\/options$/, list: "groups", by: ["name"] },
  {
    posted: /\/options\/([^/]+)\/items$/,
    path: "/api/admin/options",
    list: "groups",
    inside: "items",
    by: ["name", "productId"],
  },
  { posted: /\/option-catalog$/, list: "entries", by: ["name"] },
  { posted: /\/daily-specials$/, list: "dailySpecials", by: ["productId", "dayOfWeek"] },
  { posted: /\/stock\/suppliers$/, list: "data", by: ["name", "phone", "email"] },
  {
    posted: /\/stock\/[^/]+\/movements$/,
    params: () => ({ page: 1, limit: 100 }),
    list: "data",
    by: ["type", "quantity", "reason"],
  },
  {
    posted: /\/cash\/movements$/,
    params: ({ ours }) => ({ openedAt: asRecord(ours).sessionOpenedAt }),
    list: "movements",
    by: ["type", "amount", "reason"],
  },
  {
    posted: /\/reservations$/,
    params: ({ date }) => ({ date: wallClockOf(new Date(String(date)), businessStore.getState().timeZone).date }),
    list: "data",
    by: ["customerName", "partySize"],
  },
  { posted: /\/floor\/rooms$/, list: "data", by: ["name"] },
  { posted: /\/rooms\/([^/]+)\/tables$/, path: ROOMS, list: "data", inside: "tables", by: ["name"] },
  { posted: /\/rooms\/([^/]+)\/decor$/, path: ROOMS, list: "data", inside: "decor", by: ["kind", "x", "y"] },
];

/** A record that was made so near to the try is the one that was tried. */
const SAME_MOMENT_MS = 120_000;
/** No clock is further off: what is older is another record. */
const OTHER_DAY_MS = 86_400_000;

/** Amounts may come back as texts, and texts trimmed. */
const isSame = (sent: unknown, listed: unknown): boolean =>
  typeof sent === "number"
    ? Math.abs(sent - toNumber(listed)) < 0.01
    : String(sent ?? "").trim() === String(listed ?? "").trim();

/**
 * The record that a write has made whose answer was lost; none when it has not made one. Fails with `OutcomeUnknown`
 * where the server's list does not tell: the like of it may be a colleague's.
 */
export async function findCreated(path: string, data: unknown, triedAt: string): Promise<JsonRecord | undefined> {
  const body = asRecord(data);
  const listing = LISTINGS.find(({ posted }) => posted.test(path));
  if (!listing) throw new OutcomeUnknown();

  const { posted, list, inside, by } = listing;
  const { data: answer } = await getClient()
    .get<unknown>(listing.path ?? path, { params: listing.params?.(body) })
    .catch((error: unknown) => Promise.reject(readFailure(error).kind === "refused" ? new OutcomeUnknown() : error));
  const { [list]: listed = [], totalPages } = asRecord(answer);
  if (typeof answer !== "object" || !Array.isArray(listed)) throw new OutcomeUnknown();

  const records = listed.map(asRecord);
  const candidates = inside
    ? records
        .filter(({ id }) => id === posted.exec(path)?.[1])
        .flatMap((outer) => outer[inside] ?? [])
        .map(asRecord)
    : records;

  /** Not a number for the kinds of record that are not dated. */
  const afterTry = ({ createdAt }: JsonRecord) => Date.parse(String(createdAt)) - Date.parse(triedAt);
  // The same delivery may well be entered twice in a row.
  const ofOtherWrites = new Set<unknown>(await listCreatedIds());
  const alike = candidates.filter(
    (record) =>
      by.every((field) => isSame(body[field], record[field])) &&
      !ofOtherWrites.has(record.id) &&
      !(afterTry(record) < -OTHER_DAY_MS),
  );
  const made = alike.find((record) => !(Math.abs(afterTry(record)) > SAME_MOMENT_MS));
  const isOnLaterPage = toNumber(totalPages) > 1 && records.every((record) => afterTry(record) > -SAME_MOMENT_MS);
  if (!made && (alike.length > 0 || isOnLaterPage)) throw new OutcomeUnknown();
  return made;
}
