import type { ReactNode } from "react";
import { tr } from "@/i18n";
import { ModuleTabs } from "@/ui/kit";
import { STOCK_SUB_TABS, type StockSubTab } from "./stockPlace";

interface SubTabsProps {
  active: StockSubTab;
  onChange: (subTab: StockSubTab) => void;
  counts?: Readonly<Record<StockSubTab, number>> | undefined;
}

const badge = (count: number | undefined): ReactNode =>
  count !== undefined && <span className="text-xs text-muted tabular-nums">{count}</span>;

/** Products, shared options, or both. */
export function SubTabs({ active, onChange, counts }: SubTabsProps) {
  const labels = { all: tr("Tout"), articles: tr("Produits"), items: tr("Composants") };

  return (
    <ModuleTabs
      aria-label={tr("Type de stock")}
      className="max-md:-mx-3"
      active={active}
      onChange={onChange}
      tabs={STOCK_SUB_TABS.map((id) => ({ id, label: labels[id], badge: badge(counts?.[id]) }))}
    />
  );
}
