/*
 * Shows, category by category, which zones print it and what is wrong with that, and lets the user
 * send a category to a zone on the spot. zoneCoverageRows turns the menu, the zones and the main
 * printer into rows of counts, and the rest only reads those rows. Summary condenses them into one
 * line, remarksOf words each row, and the select passes an assignment to the parent. The table
 * holds no state, so a repair shows once the parent passes in the changed zones.
 */
import { CircleCheck, TriangleAlert } from "lucide-react";
import { tr, trPlural } from "@/i18n";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { routeCoversWholeMenu } from "@/settings/printers/kitchenZones";
import { cn, ds, ErrorRetry } from "@/ui/kit";
import { zoneLabel } from "../model/printerLabels";
import { type CoverageRow, zoneCoverageRows } from "../model/zoneCoverage";
import { usePrinting } from "../printingContext";

interface ZoneCoverageTableProps {
  zones: readonly KitchenPrinterRoute[];
  /** The printer of what no zone takes. */
  mainPath: string | null;
  /**
   * Called only with an enabled zone that does not take the whole menu and does not list the
   * category yet. The product ids are all those of the row, not just the ones left without a zone.
   */
  onAssign: (zone: KitchenPrinterRoute, categoryId: string, productIds: readonly string[]) => void;
}

/**
 * Counts categories and not articles: a category with 3 articles that print nowhere adds one.
 */
function Summary({ rows }: { rows: readonly CoverageRow[] }) {
  const count = (test: (row: CoverageRow) => boolean) => rows.filter(test).length;
  const orphans = count(({ orphanCount }) => orphanCount > 0);
  // A category with both kinds of gap counts as an orphan only, so the first two figures never
  // share a category. Doubles are counted apart and may overlap with either. Three rows with
  // orphan, fallback and duplicate counts of 2/1/0, 0/3/0 and 0/0/1 give one of each.
  const fallen = count(({ orphanCount, fallbackCount }) => orphanCount === 0 && fallbackCount > 0);
  const doubled = count(({ duplicateCount }) => duplicateCount > 0);
  // A zero count leaves false in the list, which the filter drops. What remains decides the icon,
  // the colour and the text together.
  const faults = [
    orphans > 0 && trPlural(orphans, "{{n}} catégorie ne sort nulle part", "{{n}} catégories ne sortent nulle part"),
    fallen > 0 && trPlural(fallen, "{{n}} sans zone", "{{n}} sans zone"),
    doubled > 0 && trPlural(doubled, "{{n}} en double", "{{n}} en double"),
  ].filter(Boolean);
  const isFine = faults.length === 0;
  const Icon = isFine ? CircleCheck : TriangleAlert;

  return (
    <p className={cn("flex items-center gap-1.5 text-sm font-semibold", isFine ? "text-success" : "text-warning")}>
      <Icon aria-hidden size={18} className="shrink-0" />
      {isFine ? tr("Chaque catégorie sort à un seul endroit") : faults.join(" · ")}
    </p>
  );
}

function remarksOf({
  orphanCount,
  fallbackCount,
  fallbackZone,
  viaChoicesCount,
  duplicateCount,
  productIds,
}: CoverageRow): string[] {
  // The remarks are independent, so a row can have several. The one about set menus needs the
  // whole category: 5 of 5 articles give it, 4 of 5 do not, and neither does an empty category. A
  // fallback without a zone name gives no remark, though Summary still counts it.
  return [
    orphanCount > 0 &&
      trPlural(orphanCount, "{{n}} article ne sort sur aucun bon", "{{n}} articles ne sortent sur aucun bon"),
    fallbackCount > 0 &&
      fallbackZone &&
      trPlural(
        fallbackCount,
        "{{n}} article sans zone : sort sur « {{zone}} » par défaut",
        "{{n}} articles sans zone : sortent sur « {{zone}} » par défaut",
        { zone: fallbackZone },
      ),
    viaChoicesCount > 0 && viaChoicesCount === productIds.length && tr("Formule : chaque choix part dans sa zone"),
    duplicateCount > 0 &&
      trPlural(duplicateCount, "{{n}} article sort sur deux bons", "{{n}} articles sortent sur deux bons"),
  ].filter((remark) => remark !== false && remark !== null);
}

/** Where each category will print, to be seen before the first service. */
export function ZoneCoverageTable({ zones, mainPath, onAssign }: ZoneCoverageTableProps) {
  const { menu } = usePrinting();
  // Comes before the rows are built, so a failed load offers a retry instead of passing for an
  // empty menu.
  if (menu.hasFailed) return <ErrorRetry message={tr("La carte n'a pas pu être chargée.")} onRetry={menu.reload} />;

  const rows = zoneCoverageRows(menu.categories, menu.products, zones, mainPath);
  // Hides the header too. With no rows Summary would find no faults and announce that each
  // category prints in one place.
  if (rows.length === 0) return null;

  // A zone of the whole menu would lose the rest of it to the one category.
  const targets = zones.filter((zone) => zone.enabled && !routeCoversWholeMenu(zone));

  return (
    <section>
      <header className="mb-2 flex flex-wrap items-center justify-between gap-2 px-1">
        <h3 className={ds.text.sectionTitle}>{tr("Où sort chaque catégorie")}</h3>
        <Summary rows={rows} />
      </header>
      <ul className="divide-y divide-border rounded-lg border border-border bg-surface">
        {rows.map((row) => {
          // Printing twice does not count here, because one more zone would not remove a
          // duplicate. Such a row gets the warning colour but no select.
          const needsZone = row.orphanCount > 0 || row.fallbackCount > 0;

          // The select triggers an action and stores no choice. Its value is fixed, so React puts
          // it back on the prompt after each pick and the same list can be used again.
          return (
            <li key={row.categoryId} className="flex flex-wrap items-center gap-x-3 gap-y-2 px-4 py-2.5">
              <div className="min-w-40 flex-1">
                <p className="text-[15px] font-medium text-main">{row.name}</p>
                {remarksOf(row).map((remark) => (
                  <p
                    key={remark}
                    className={cn("text-[13px]", needsZone || row.duplicateCount > 0 ? "text-warning" : "text-muted")}
                  >
                    {remark}
                  </p>
                ))}
              </div>
              <p className="flex flex-wrap justify-end gap-1.5">
                {row.zones.map((zone) => (
                  <span key={zone} className={cn(ds.badge.base, ds.badge.neutral)}>
                    {zone}
                  </span>
                ))}
              </p>
              {needsZone && targets.length > 0 && (
                <select
                  aria-label={tr("Envoyer {{p0}} vers une zone", { p0: row.name })}
                  value=""
                  onChange={(event) => {
                    const zone = targets.find(({ id }) => id === event.target.value);
                    // A choice that matches no target is ignored, and so is a zone that already
                    // lists the category.
                    if (zone && !zone.categoryIds.includes(row.categoryId))
                      onAssign(zone, row.categoryId, row.productIds);
                  }}
                  className={cn(ds.select, "bg-background")}
                >
                  <option value="">{tr("Envoyer vers…")}</option>
                  {targets.map((zone) => (
                    <option key={zone.id} value={zone.id}>
                      {zoneLabel(zone)}
                    </option>
                  ))}
                </select>
              )}
            </li>
          );
        })}
      </ul>
    </section>
  );
}
