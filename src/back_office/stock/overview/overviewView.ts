import type { RefObject } from "react";
import type { OpenedStock } from "../StockPanel";
import type { Stock, StockLists } from "../useStock";

export interface OverviewViewProps {
  stock: Stock;
  lists: StockLists;
  search: string;
  onSearch: (search: string) => void;
  opened: OpenedStock | undefined;
  onOpen: (row: OpenedStock) => void;
  scroller: RefObject<HTMLElement | null>;
}
