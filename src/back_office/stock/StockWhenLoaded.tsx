import type { ReactNode } from "react";
import { LoadedList } from "@/ui/page/LoadedList";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import type { Stock, StockLists } from "./useStock";

/** The stock once it was read. One that could not be read never looks like an empty one, nor like one in good order. */
export const StockWhenLoaded = ({ stock, children }: { stock: Stock; children: (lists: StockLists) => ReactNode }) => (
  <LoadedList
    of={{ ...stock, value: stock.value && [stock.value], isLastSeen: stock.value?.isLastSeen }}
    empty={null}
    loading={<PlaceholderRows count={8} />}
  >
    {([lists]) => lists && children(lists)}
  </LoadedList>
);
