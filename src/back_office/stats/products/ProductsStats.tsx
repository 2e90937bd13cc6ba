import { X } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { textFinder } from "@/core/lib/text";
import { formatAmount, tr } from "@/i18n";
import { cn, ds, Panel, SearchInput, SegmentButton, SegmentedControl } from "@/ui/kit";
import { figuresTable, nameCell } from "@/ui/tables/tableStyles";
import { shareText } from "../amounts";
import { type CategorySalesRow, fetchCategorySales, fetchTopProducts, type TopProductRow } from "../data/statsService";
import { TopProductsCard } from "../overview/TopProductsCard";
import { type CategoryGroupRow, groupCategorySales } from "./categorySales";
import { CategorySalesTable } from "./CategorySalesTable";
import { MarginBadge } from "./MarginBadge";
import { SatisfactionCard } from "./SatisfactionCard";

const ALL_PRODUCTS_LIMIT = 500;
const ALL_PRODUCTS_FALLBACK_LIMIT = 50;

type View = "products" | "category" | "subcategory";

interface ProductsStatsProps {
  topProducts: readonly TopProductRow[];
  totalRevenue: number;
  from: string;
  to: string;
  fromTime?: string | undefined;
  toTime?: string | undefined;
}

/** All products sold and the sales by category, read again with every new list of the best ones. */
function useProductSales({ topProducts, from, to, fromTime, toTime }: ProductsStatsProps) {
  const [allProducts, setAllProducts] = useState<readonly TopProductRow[]>([]);
  const [categorySales, setCategorySales] = useState<readonly CategorySalesRow[] | "failed">();
  useEffect(() => {
    let isCurrent = true;
    const times = { fromTime, toTime };
    fetchTopProducts(from, to, ALL_PRODUCTS_LIMIT, times)
      .catch(() => fetchTopProducts(from, to, ALL_PRODUCTS_FALLBACK_LIMIT, times))
      .then(
        (products) => isCurrent && setAllProducts(products),
        (error: unknown) => {
          reportError("stats:allProducts", error);
          if (isCurrent) setAllProducts([]);
        },
      );
    fetchCategorySales(from, to, times).then(
      (sales) => isCurrent && setCategorySales(sales),
      (error: unknown) => {
        reportError("stats:categorySales", error);
        if (isCurrent) setCategorySales("failed");
      },
    );

    return () => {
      isCurrent = false;
    };
  }, [topProducts, from, to, fromTime, toTime]);
  return { allProducts, categorySales };
}

export function ProductsStats(props: ProductsStatsProps) {
  const { topProducts, totalRevenue, from, to } = props;
  const { allProducts, categorySales } = useProductSales(props);
  const [view, setView] = useState<View>("products");
  const [search, setSearch] = useState("");
  const [filter, setFilter] = useState<{ label: string; ids: readonly string[] }>();

  const shown = useMemo(() => {
    const isFound = textFinder(search.trim());

    return (allProducts.length > 0 ? allProducts : topProducts)
      .map((product, index) => ({ ...product, rank: index + 1 }))
      .filter(({ name }) => isFound(name))
      .filter(({ categoryId }) => !filter || (categoryId !== null && filter.ids.includes(categoryId)));
  }, [allProducts, topProducts, search, filter]);
  const groups = useMemo(
    () => (view === "products" || !Array.isArray(categorySales) ? [] : groupCategorySales(categorySales, view)),
    [categorySales, view],
  );

  const openCategory = ({ label, categoryIds }: CategoryGroupRow) => {
    setFilter({ label, ids: categoryIds });
    setView("products");
    setSearch("");
  };

  const views: ReadonlyArray<readonly [View, string]> = [
    ["products", tr("Produits")],
    ["category", tr("Catégories")],
    ["subcategory", tr("Sous-catégories")],
  ];

  const foundNothing = view === "products" && shown.length === 0 && Boolean(search || filter);

  const table = () => {
    if (view === "products") return <ProductTable products={shown} totalRevenue={totalRevenue} />;
    if (categorySales === "failed")
      return (
        <p className="p-4 text-sm text-muted">
          {tr("Ventes par catégorie indisponibles (mise à jour du serveur nécessaire).")}
        </p>
      );
    return categorySales && <CategorySalesTable rows={groups} totalRevenue={totalRevenue} onChoose={openCategory} />;
  };

  return (
    <div className="flex flex-col gap-4">
      <TopProductsCard products={topProducts} />
      <Panel as="section" padding="none" className="min-w-0">
        <div className="flex flex-wrap items-center gap-3 border-b border-border p-3">
          <SegmentedControl role="group" aria-label={tr("Regrouper par")}>
            {views.map(([id, label]) => (
              <SegmentButton key={id} active={id === view} onClick={() => setView(id)} className="h-9 px-3 text-sm">
                {label}
              </SegmentButton>
            ))}
          </SegmentedControl>
          {view === "products" && (
            <>
              <h2 className={ds.text.sectionTitle}>
                {tr("Tous les produits vendus")} ({shown.length})
              </h2>
              {filter && (
                <span className={cn(ds.badge.base, ds.badge.action)}>
                  {filter.label}
                  <button
                    type="button"
                    aria-label={tr("Retirer le filtre")}
                    onClick={() => setFilter(undefined)}
                    className="touch-target focus-halo relative rounded-full"
                  >
                    <X aria-hidden size={15} />
                  </button>
                </span>
              )}
              <SearchInput
                value={search}
                onChange={setSearch}
                onClear={() => setSearch("")}
                placeholder={tr("Rechercher un produit")}
                containerClassName="ms-auto w-full sm:w-64"
              />
            </>
          )}
        </div>
        <div className="overflow-x-auto">{table()}</div>
        {foundNothing && (
          <p className="p-4 text-sm text-muted">
            {search
              ? tr("Aucun produit vendu ne correspond à « {{p0}} » sur la période.", { p0: search })
              : tr("Aucun produit vendu dans cette catégorie sur la période.")}
          </p>
        )}
      </Panel>
      <SatisfactionCard key={`${from} ${to}`} from={from} to={to} />
    </div>
  );
}

const ProductTable = ({
  products,
  totalRevenue,
}: {
  products: ReadonlyArray<TopProductRow & { rank: number }>;
  totalRevenue: number;
}) => (
  <table className={figuresTable}>
    <thead>
      <tr>
        <th>#</th>
        <th>{tr("Produit")}</th>
        <th>{tr("Qte")}</th>
        <th>{tr("CA")}</th>
        <th>{tr("Prix moy.")}</th>
        <th>{tr("% CA")}</th>
        <th>{tr("Marge")}</th>
      </tr>
    </thead>
    <tbody>
      {products.map(({ rank, productId, name, quantity, revenue, hasMargin, margin }) => (
        <tr key={`${productId} ${name}`}>
          <td className="text-muted">{rank}</td>
          <td className={cn(nameCell, "uppercase")}>{name}</td>
          <td>{quantity}</td>
          <td>{formatAmount(revenue)}</td>
          <td>{formatAmount(quantity > 0 ? revenue / quantity : 0)}</td>
          <td>{shareText(revenue, totalRevenue)}</td>
          <td>
            <MarginBadge hasMargin={hasMargin} margin={margin} />
          </td>
        </tr>
      ))}
    </tbody>
  </table>
);
