/*
 * Lists the option groups with a tick box each and, for a ticked one, a field for the price the
 * item has there. The draft belongs to the editor: it comes in as `form` and changes go out
 * through `set`, while only the search text and the number of rows shown are kept here. Groups
 * that already offer the item come first, and the list grows a page at a time.
 */
import { useState } from "react";
import type { FlatOptionItem } from "@/back_office/shared/catalogue/flatOptionItems";
import { plainPrice } from "@/back_office/shared/catalogue/prices";
import type { AdminOptionGroup } from "@/back_office/shared/catalogue/records";
import { missingFrame } from "@/back_office/shared/Field";
import { textFinder } from "@/core/lib/text";
import { tr } from "@/i18n";
import { cn, ds, SearchInput } from "@/ui/kit";
import { type CatalogItemForm, isPriceUnreadable, ownPrice, referencePrice } from "./catalogItemForm";

interface CatalogItemGroupsProps {
  form: CatalogItemForm;
  /**
   * Needed for its price alone: a group that asked exactly that followed the reference and goes on
   * following it.
   */
  loaded: CatalogItemForm;
  set: (changes: Partial<CatalogItemForm>) => void;
  /**
   * Undefined for a new item, which leaves every group in the second half of the list. With a
   * productId, no price field is shown, as the article sets the price.
   */
  sample: FlatOptionItem | undefined;
  groups: readonly AdminOptionGroup[];
}

/**
 * Both the length of the first page and the step by which the list grows.
 */
export const CATALOG_GROUP_PAGE_SIZE = 20;

/** The groups that offer the item, each at its own price. */
export function CatalogItemGroups({ form, loaded, set, sample, groups }: CatalogItemGroupsProps) {
  const [search, setSearch] = useState("");
  const [shownCount, setShownCount] = useState(CATALOG_GROUP_PAGE_SIZE);
  // Group id → the price asked there as last loaded, not as typed. Without a sample the map is
  // empty.
  const current = new Map(sample?.usedInGroups.map(({ id, price }) => [id, price]));
  const isFound = textFinder(search.trim());
  const found = groups.filter(({ name }) => isFound(name));
  // Sorted by what was loaded and not by the ticks in the draft, so a row does not jump away when
  // it is ticked. Inside each half the order of `groups` stays.
  const ordered = [...found.filter(({ id }) => current.has(id)), ...found.filter(({ id }) => !current.has(id))];
  // With 45 groups found and 20 shown, 25 are left. With 12 found it is -8, and the button stays
  // away.
  const rest = ordered.length - shownCount;
  const help = sample?.productId
    ? tr("Option liée à un article : son prix est celui de l'article, sauf si elle est incluse")
    : tr("Rattachez cet item a un ou plusieurs groupes d'options. Le prix peut etre different pour chaque groupe.");

  return (
    <div className="flex flex-col gap-2">
      <p className="text-sm text-muted">{help}</p>
      <SearchInput
        value={search}
        onChange={(text) => {
          setSearch(text);
          // A new search begins with one page again, however far the former list had been opened.
          setShownCount(CATALOG_GROUP_PAGE_SIZE);
        }}
        onClear={() => setSearch("")}
        placeholder={tr("Rechercher un groupe")}
      />
      {found.length === 0 && <p className="text-sm text-muted">{tr("Aucun groupe trouve.")}</p>}
      {ordered.slice(0, shownCount).map(({ id, name }) => {
        const isTicked = form.groupIds.includes(id);
        // Unticking leaves groupPrices as it is, so a price typed before comes back when the group
        // is ticked again.
        const text = form.groupPrices[id] ?? "";
        // Undefined means that the group follows the draft's reference price. With a loaded price
        // of 2 and "3" typed above, a group that asked 2 shows 3 as its placeholder, while one
        // that asked 2.5 keeps showing 2.5. A group new to the item has no price yet and follows
        // too.
        const price = ownPrice(form, current.get(id), referencePrice(loaded));

        return (
          <div
            key={id}
            className={cn(
              "flex min-h-12 items-center gap-3 rounded-md border px-3",
              isTicked ? "border-action-text bg-action/10" : "border-border",
            )}
          >
            <label className="flex min-h-11 min-w-0 flex-1 items-center gap-3 text-sm font-semibold">
              <input
                type="checkbox"
                checked={isTicked}
                onChange={() =>
                  set({ groupIds: isTicked ? form.groupIds.filter((other) => other !== id) : [...form.groupIds, id] })
                }
                className="size-5 shrink-0 accent-action"
              />
              <span className="min-w-0 break-words">{name}</span>
            </label>
            {isTicked && !sample?.productId && (
              <input
                inputMode="decimal"
                aria-label={tr("Prix dans {{p0}}", { p0: name })}
                aria-invalid={isPriceUnreadable(text)}
                value={text}
                // What the till asks for in this group while nothing is typed.
                placeholder={price === undefined ? form.price.trim() || "0.00" : plainPrice(price)}
                onChange={(event) => set({ groupPrices: { ...form.groupPrices, [id]: event.target.value } })}
                className={cn(ds.form.input, "w-24 text-end tabular-nums", isPriceUnreadable(text) && missingFrame)}
              />
            )}
          </div>
        );
      })}
      {rest > 0 && (
        <button
          type="button"
          onClick={() => setShownCount(shownCount + CATALOG_GROUP_PAGE_SIZE)}
          className={cn(ds.button.base, ds.button.secondary, ds.focusRing, "h-11 text-sm")}
        >
          {tr("Charger plus (")}
          {rest} {tr("restants)")}
        </button>
      )}
    </div>
  );
}
