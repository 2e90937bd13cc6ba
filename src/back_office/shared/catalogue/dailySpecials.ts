/*
 * Reads and changes the daily specials, on the server and in the admin cache. Each change is sent
 * or queued with a complete record built here, which serves as the answer while the server is
 * away. Whatever comes back passes through `priced` before it is cached or returned, so callers
 * can calculate with the amounts. If sending fails outright, the cache stays as it was.
 */
import { makeOfflineTempId, sendOrQueueAdminMutation } from "@/core/adminQueue/adminMutations";
import type { ReadNow } from "@/core/http/overColleagues";
import { type Edit, withoutStart } from "@/core/lib/edits";
import { withNumbers } from "@/core/lib/json";
import {
  ADMIN_CACHES,
  appended,
  readAdminCache,
  readList,
  readListOrCache,
  updateAdminCache,
  withoutId,
} from "./adminCache";

export interface DailySpecial {
  id: string;
  productId: string | null;
  product: { id: string; name: string; price: number; image: string | null } | null;
  customName: string | null;
  customDescription: string | null;
  customImageUrl: string | null;
  customPrice: number | null;
  specialPrice: number | null;
  discountPercent: number | null;
  date: string | null;
  /** 0 is Sunday. */
  dayOfWeek: number | null;
  badge: string | null;
  highlightColor: string | null;
  isActive: boolean;
  createdAt: string;
  updatedAt: string;
}
/**
 * `product` is left out because an edit names it by `productId`.
 */
export type DailySpecialFields = Partial<Omit<DailySpecial, "id" | "product" | "createdAt" | "updatedAt">>;

const KEY = ADMIN_CACHES.dailySpecials;
const PATH = "/api/admin/daily-specials";

const change = (edit: (specials: DailySpecial[]) => DailySpecial[]) => updateAdminCache<DailySpecial[]>(KEY, [], edit);

/**
 * The base for a new special, and for an edit of one that is not in the cache: fields that nobody
 * gave are null, and it is active.
 */
const emptySpecial = (id: string, now: string): DailySpecial => ({
  id,
  productId: null,
  product: null,
  customName: null,
  customDescription: null,
  customImageUrl: null,
  customPrice: null,
  specialPrice: null,
  discountPercent: null,
  date: null,
  dayOfWeek: null,
  badge: null,
  highlightColor: null,
  isActive: true,
  createdAt: now,
  updatedAt: now,
});

/**
 * Turns the amounts into numbers, also that of the product inside. A special without a product
 * keeps its null, as spreading an empty object changes nothing.
 */
const priced = (special: DailySpecial): DailySpecial => ({
  ...withNumbers(special, "customPrice", "specialPrice", "discountPercent"),
  ...(special.product ? { product: withNumbers(special.product, "price") } : {}),
});

export const fetchDailySpecials = (): Promise<DailySpecial[]> =>
  readListOrCache(KEY, async () => ((await readList(PATH, "dailySpecials")) as unknown as DailySpecial[]).map(priced));

export async function createDailySpecial(input: DailySpecialFields): Promise<DailySpecial> {
  const tempId = makeOfflineTempId("daily-special");
  // The input is spread last, so what was entered wins over the empty values.
  const optimistic = { dailySpecial: { ...emptySpecial(tempId, new Date().toISOString()), ...input } };
  const answer = await sendOrQueueAdminMutation("post", PATH, input, optimistic, {
    entityKind: "daily-special",
    tempId,
    responseKey: "dailySpecial",
  });
  const dailySpecial = priced(answer.dailySpecial);
  change((specials) => appended(specials, dailySpecial));
  return dailySpecial;
}

export async function updateDailySpecial(
  id: string,
  changes: Edit<DailySpecialFields>,
  readNow?: ReadNow,
): Promise<DailySpecial> {
  const now = new Date().toISOString();
  // Read before sending, because the record built here must be complete even when only one field
  // was changed.
  const known = readAdminCache<DailySpecial[]>(KEY, []).find((special) => special.id === id) ?? emptySpecial(id, now);
  const answer = await sendOrQueueAdminMutation(
    "put",
    `${PATH}/${id}`,
    changes,
    {
      dailySpecial: { ...known, ...withoutStart(changes), updatedAt: now },
    },
    readNow && { readNow },
  );
  const dailySpecial = priced(answer.dailySpecial);
  // Replaces the entry in its place. A special that is not in the cached list is returned but not
  // added to it.
  change((specials) => specials.map((special) => (special.id === id ? dailySpecial : special)));
  return dailySpecial;
}

export async function deleteDailySpecial(id: string): Promise<void> {
  await sendOrQueueAdminMutation("delete", `${PATH}/${id}`);
  change((specials) => withoutId(specials, id));
}
