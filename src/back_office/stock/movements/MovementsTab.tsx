import { ArrowLeftRight, LoaderCircle } from "lucide-react";
import { useEffect, useState } from "react";
import type { MovementType } from "@/core/menu/stockRules";
import { tr, trPlural } from "@/i18n";
import {
  AdminEmptyState,
  AdminSegmentButton,
  AdminSegmentedControl,
  AdminToolbar,
  PageBody,
  SearchInput,
} from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import { useLoaded } from "@/ui/page/useLoaded";
import { PageSteps } from "@/ui/tables/PageSteps";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import type { StockSubTab } from "../stockPlace";
import { SubTabs } from "../SubTabs";
import { readMovements } from "./movementRows";
import { MovementTable } from "./MovementTable";

interface MovementsTabProps {
  subTab: StockSubTab;
  onSubTabChange: (subTab: StockSubTab) => void;
  /** How many deliveries were entered on this page: each is read at once, or somebody would enter it twice. */
  entryCount: number;
}

const SEARCH_DEBOUNCE_MS = 350;

const stockMovementFilters = (): ReadonlyArray<readonly ["all" | MovementType, string]> => [
  ["all", tr("Tous")],
  ["OUT", tr("Ventes")],
  ["IN", tr("Réassorts")],
  ["WASTE", tr("Pertes")],
  ["ADJUSTMENT", tr("Inventaire")],
];

const texts = (subTab: StockSubTab) =>
  ({
    all: [tr("au total, produits et items confondus."), tr("Rechercher un produit ou un item...")],
    articles: [tr("au total, tous produits confondus."), tr("Rechercher un produit...")],
    items: [tr("au total, tous items confondus."), tr("Rechercher un item...")],
  })[subTab];

function Movements({ subTab, entryCount }: Pick<MovementsTabProps, "subTab" | "entryCount">) {
  const [query, setQuery] = useState({ type: "all" as "all" | MovementType, search: "", page: 1 });
  const [search, setSearch] = useState("");
  const wanted = search.trim();
  useEffect(() => {
    const timer = setTimeout(
      () => setQuery((current) => (current.search === wanted ? current : { ...current, search: wanted, page: 1 })),
      SEARCH_DEBOUNCE_MS,
    );

    return () => clearTimeout(timer);
  }, [wanted]);
  const movements = useLoaded(
    JSON.stringify([query, entryCount]),
    () => readMovements(subTab, { ...query, type: query.type === "all" ? undefined : query.type }),
    { keepsLast: true },
  );
  const { value, isLoading } = movements;
  // Who turns several pages at once counts from the one that is on its way.
  const page = isLoading ? query.page : (value?.page ?? 1);
  const [closing, placeholder] = texts(subTab);
  const turnTo = (next: number) => setQuery((current) => ({ ...current, page: next }));

  return (
    <>
      {value && (
        <p className="text-sm text-muted">
          {trPlural(value.total, "{{n}} mouvement", "{{n}} mouvements")} {closing}
        </p>
      )}
      <AdminToolbar>
        <SearchInput
          value={search}
          onChange={setSearch}
          onClear={() => setSearch("")}
          placeholder={placeholder}
          containerClassName="min-w-52 flex-1"
        />
        <AdminSegmentedControl role="group" aria-label={tr("Type")}>
          {stockMovementFilters().map(([type, label]) => (
            <AdminSegmentButton
              key={type}
              active={type === query.type}
              onClick={() => setQuery((current) => ({ ...current, type, search: wanted, page: 1 }))}
              className="h-9 px-3 text-sm"
            >
              {label}
            </AdminSegmentButton>
          ))}
        </AdminSegmentedControl>
      </AdminToolbar>
      <LoadedList
        of={{ ...movements, value: value?.data }}
        loading={<PlaceholderRows count={8} />}
        empty={
          <AdminEmptyState
            icon={<ArrowLeftRight size={32} />}
            title={tr("Aucun mouvement trouve")}
            description={tr("Change le filtre ou la recherche pour elargir les resultats.")}
          />
        }
      >
        {(rows) => (
          <div className={isLoading ? "opacity-50" : ""}>
            <MovementTable subTab={subTab} rows={rows} />
          </div>
        )}
      </LoadedList>
      {value && value.totalPages > 1 && (
        <nav
          aria-label={tr("Page")}
          className="flex items-center justify-center gap-3 text-sm font-semibold tabular-nums"
        >
          <PageSteps page={page} totalPages={value.totalPages} onOpen={turnTo}>
            {tr("Page")} {page} / {value.totalPages}
          </PageSteps>
        </nav>
      )}
      {/* Below the buttons: they stay under the finger. */}
      {value && isLoading && (
        <p role="status" className="flex items-center gap-2 text-sm text-muted">
          <LoaderCircle aria-hidden size={16} className="animate-spin" />
          {tr("Chargement...")}
        </p>
      )}
    </>
  );
}

/** Every delivery, sale, loss and count, as the server keeps them. */
export const MovementsTab = ({ subTab, onSubTabChange, entryCount }: MovementsTabProps) => (
  <PageBody>
    <SubTabs active={subTab} onChange={onSubTabChange} />
    <Movements key={subTab} subTab={subTab} entryCount={entryCount} />
  </PageBody>
);
