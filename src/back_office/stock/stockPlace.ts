/*
 * Keeps the section and sub-tab of the stock page in the query parameters `section` and `sub`,
 * with no state of its own. The hook reads them at each render, and its setters write them through
 * the router, which renders again. A missing or unknown value falls back to `overview` or `all`.
 */
import { useSearchParams } from "react-router";

export const STOCK_SECTIONS = ["overview", "movements", "suppliers", "alerts"] as const;
export type StockSection = (typeof STOCK_SECTIONS)[number];

/** Products are `articles`, shared options are `items`. */
export const STOCK_SUB_TABS = ["all", "articles", "items"] as const;
export type StockSubTab = (typeof STOCK_SUB_TABS)[number];

export const isStockSection = (text: string | null): text is StockSection =>
  STOCK_SECTIONS.some((section) => section === text);
export const isStockSubTab = (text: string | null): text is StockSubTab =>
  STOCK_SUB_TABS.some((subTab) => subTab === text);

/** Where the page stands: its address says so, for links and for a reload. */
export function useStockPlace() {
  const [params, setParams] = useSearchParams();
  const section = params.get("section");
  const subTab = params.get("sub");
  // Replaces the current history entry, so the browser's Back leaves the page instead of retracing
  // every tab.
  const put = (name: string, value: string) =>
    setParams(
      (current) => {
        // Changes one parameter and keeps the rest: `?sub=items` becomes
        // `?sub=items&section=alerts`.
        current.set(name, value);
        return current;
      },
      { replace: true },
    );

  return {
    section: isStockSection(section) ? section : ("overview" as const),
    subTab: isStockSubTab(subTab) ? subTab : ("all" as const),
    showSection: (next: StockSection) => put("section", next),
    showSubTab: (next: StockSubTab) => put("sub", next),
  };
}
