import { useState } from "react";
import { useStore } from "zustand";
import { textFinder } from "@/core/lib/text";
import { tr } from "@/i18n";
import type { FloorTable } from "@/tables/store/floorData";
import { tableStore } from "@/tables/store/tableStore";
import { SearchInput } from "@/ui/kit";

const MOST = 8;

/** Finds a table in any room by its name. */
export function TableSearch({ onPick }: { onPick: (table: FloorTable) => void }) {
  const [search, setSearch] = useState("");
  const rooms = useStore(tableStore, (state) => state.rooms);
  const tables = useStore(tableStore, (state) => state.tables);
  const isFound = textFinder(search.trim());
  const found = search.trim() ? tables.filter(({ name }) => isFound(name)).slice(0, MOST) : [];

  const pick = (table: FloorTable) => {
    setSearch("");
    onPick(table);
  };

  return (
    <div className="relative min-w-60 flex-1 max-sm:order-last max-sm:basis-full sm:max-w-64 sideways:w-36 sideways:min-w-0">
      <SearchInput
        value={search}
        onChange={setSearch}
        onClear={() => setSearch("")}
        onKeyDown={(event) => {
          if (event.key === "Enter" && found[0]) pick(found[0]);
          if (event.key === "Escape") setSearch("");
        }}
        placeholder={tr("Rechercher une table...")}
      />
      {found.length > 0 && (
        <ul className="absolute inset-x-0 top-full z-30 mt-1 overflow-hidden rounded-md border border-border bg-surface shadow-float">
          {found.map((table) => (
            <li key={table.id}>
              <button
                type="button"
                onClick={() => pick(table)}
                className="flex min-h-11 w-full items-center justify-between gap-3 px-3 text-start text-sm can-hover:bg-surface-2 active:bg-surface-2 focus-visible:-outline-offset-2"
              >
                <strong>{table.name}</strong>
                <span className="truncate text-muted">{rooms.find(({ id }) => id === table.roomId)?.name}</span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
