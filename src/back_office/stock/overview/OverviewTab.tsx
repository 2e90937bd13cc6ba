import { type ReactNode, useRef, useState } from "react";
import { tr } from "@/i18n";
import { PageBody, SearchInput } from "@/ui/kit";
import { guardedNavigate } from "@/ui/unsaved";
import { type OpenedStock, StockPanel } from "../StockPanel";
import type { StockSubTab } from "../stockPlace";
import { StockWhenLoaded } from "../StockWhenLoaded";
import { SubTabs } from "../SubTabs";
import type { Stock } from "../useStock";
import { OverviewAllTable } from "./OverviewAllTable";
import { OverviewItemsTable } from "./OverviewItemsTable";
import { OverviewProductsTable } from "./OverviewProductsTable";

interface OverviewTabProps {
  stock: Stock;
  subTab: StockSubTab;
  onSubTabChange: (subTab: StockSubTab) => void;
  /** Ends the bar. */
  actions: ReactNode;
}

const VIEWS = { all: OverviewAllTable, articles: OverviewProductsTable, items: OverviewItemsTable };

/** What is left of everything that the kitchen sells and uses. */
export function OverviewTab({ stock, subTab, onSubTabChange, actions }: OverviewTabProps) {
  const [search, setSearch] = useState("");
  const [picked, setPicked] = useState<OpenedStock & { subTab: StockSubTab }>();
  // Another list begins without what was open in the last one.
  const opened = picked?.subTab === subTab ? picked : undefined;
  const scroller = useRef<HTMLDivElement>(null);
  const View = VIEWS[subTab];
  const { value } = stock;
  const counts = value && {
    all: value.products.length + value.entries.length,
    articles: value.products.length,
    items: value.entries.length,
  };

  return (
    <div className="relative flex min-h-0 min-w-0 flex-1">
      <PageBody ref={scroller} className="max-sm:gap-1.5 max-sm:pt-1">
        <div className="flex flex-wrap items-center gap-x-2">
          <SearchInput
            value={search}
            onChange={setSearch}
            onClear={() => setSearch("")}
            data-scans
            aria-label={tr("Rechercher un produit ou un composant")}
            placeholder={
              subTab === "items" ? tr("Rechercher un item...") : tr("Rechercher un produit ou une categorie...")
            }
            containerClassName="min-w-44 flex-1"
          />
          {/* Where they need a row of their own, it is the last one. */}
          <div className={opened ? "order-last" : "max-md:order-last"}>
            <SubTabs active={subTab} counts={counts} onChange={onSubTabChange} />
          </div>
          {actions}
        </div>
        <StockWhenLoaded stock={stock}>
          {(lists) => (
            <View
              key={subTab}
              stock={stock}
              lists={lists}
              search={search}
              onSearch={setSearch}
              opened={opened}
              onOpen={({ entityType, id }) => guardedNavigate(() => setPicked({ entityType, id, subTab }))}
              scroller={scroller}
            />
          )}
        </StockWhenLoaded>
      </PageBody>
      <StockPanel stock={stock} opened={opened} onClose={() => setPicked(undefined)} />
    </div>
  );
}
