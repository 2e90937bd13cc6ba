/*
 * Reads, saves, deletes and describes upsell rules through the admin endpoint. A record becomes
 * text fields for the form, and those become a request body. An update passes the values at
 * opening, the new values and the rule as it now stands through the same conversion, so that
 * trimming, blanks and nulls do not look like changes.
 */
import { readListOrNone } from "@/back_office/shared/catalogue/adminCache";
import type { CategoryRef } from "@/back_office/shared/catalogue/records";
import { getClient } from "@/core/http/client";
import { overColleagues } from "@/core/http/overColleagues";
import { withStart } from "@/core/lib/edits";
import { isSameJson } from "@/core/lib/json";
import { tr } from "@/i18n";

/** What is suggested after something was ordered. */
export interface UpsellRule {
  id: string;
  name: string;
  /**
   * Its addition brings the suggestions up, and so does that of anything in the categories. Without either, everything
   * does.
   */
  triggerProductId: string | null;
  triggerProduct?: { name: string };
  triggerCategoryIds: string[];
  suggestedProductIds: string[];
  suggestedProducts: Array<{ name: string }>;
  message: string | null;
  priority: number;
}

export interface UpsellForm {
  name: string;
  /** Empty for none. */
  triggerProductId: string;
  triggerCategoryIds: string[];
  suggestedProductIds: string[];
  message: string;
  priority: string;
}

export const MAX_SUGGESTIONS = 3;
export const UPSELL_PATH = "/api/admin/upsell";

export const EMPTY_UPSELL_FORM: UpsellForm = {
  name: "",
  triggerProductId: "",
  triggerCategoryIds: [],
  suggestedProductIds: [],
  message: "",
  priority: "0",
};

export const upsellForm = ({
  name,
  triggerProductId,
  triggerCategoryIds,
  suggestedProductIds,
  message,
  priority,
}: UpsellRule): UpsellForm => ({
  name,
  triggerProductId: triggerProductId ?? "",
  triggerCategoryIds,
  suggestedProductIds,
  message: message ?? "",
  priority: String(priority),
});

/**
 * A blank message is left out entirely, and an empty or unreadable priority becomes 0. The
 * priority is cut to a whole number: "12" gives 12 and "2.7" gives 2.
 */
export const upsellBody = ({
  name,
  triggerProductId,
  triggerCategoryIds,
  suggestedProductIds,
  message,
  priority,
}: UpsellForm) => ({
  name: name.trim(),
  triggerProductId: triggerProductId || null,
  triggerCategoryIds,
  suggestedProductIds,
  ...(message.trim() ? { message: message.trim() } : {}),
  priority: Number.parseInt(priority, 10) || 0,
});

/**
 * The cast checks nothing at run time: the entries are used as the server sends them.
 */
export const fetchUpsellRules = async (): Promise<UpsellRule[]> =>
  (await readListOrNone(UPSELL_PATH, "rules")) as unknown as UpsellRule[];

export async function updateUpsellRule(id: string, loaded: UpsellForm, form: UpsellForm): Promise<void> {
  const { suggestedProductIds, ...before } = upsellBody(loaded);
  // Left out, a message that was taken away would stay.
  const body = { ...(before.message ? { message: "" } : {}), ...upsellBody(form) };
  // Three suggestions are one choice: those of two people together would be more.
  const isKept = isSameJson(suggestedProductIds, body.suggestedProductIds);
  // If the suggestions were [a, b] and are now [a, c], the start carries no suggestions at all, so
  // the new list stands as a whole. Unchanged ones are put back into the start and treated like
  // the other fields.
  const edit = withStart(body, isKept ? { ...before, suggestedProductIds } : before);

  // Gives the rule in the shape of a request body, so it can be compared field by field with the
  // edit, or undefined when the id is no longer listed.
  const readNow = async () => {
    const now = (await fetchUpsellRules()).find((rule) => rule.id === id);
    return now && upsellBody(upsellForm(now));
  };

  await getClient().put(`${UPSELL_PATH}/${id}`, await overColleagues(edit, readNow));
}

export const deleteUpsellRule = async (id: string): Promise<void> =>
  void (await getClient().delete(`${UPSELL_PATH}/${id}`));

/** When the rule holds, in words. */
export function describeUpsellRule(
  { triggerProduct, triggerCategoryIds }: Pick<UpsellRule, "triggerProduct" | "triggerCategoryIds">,
  categories: readonly CategoryRef[],
): string {
  // The product comes first, so a rule that has both a product and categories is described by its
  // product alone.
  if (triggerProduct) return `${tr("Si")} "${triggerProduct.name}"`;
  if (triggerCategoryIds.length === 0) return tr("Toujours");
  // Ids without a matching category are dropped by the empty array. If none is left, the wording
  // without names is used, so the rule does not read as one that holds in all cases.
  const names = triggerCategoryIds.flatMap((id) => categories.find((category) => category.id === id)?.name ?? []);
  return names.length > 0 ? tr("Si categorie {{p0}}", { p0: names.join(", ") }) : tr("Si categorie");
}
