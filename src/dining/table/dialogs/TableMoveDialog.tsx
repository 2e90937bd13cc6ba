import { ArrowRightLeft, Merge } from "lucide-react";
import { useMemo, useState } from "react";
import { useStore } from "zustand";
import { textFinder } from "@/core/lib/text";
import { tr } from "@/i18n";
import { useServedElsewhere } from "@/register/table/useServedElsewhere";
import { useTablePickerView } from "@/register/table/useTablePickerView";
import { ViewModeToggle } from "@/register/table/ViewModeToggle";
import { tableStore } from "@/tables/store/tableStore";
import { byPlanTable } from "@/tables/sync/externalBills";
import { ModalShell } from "@/ui/dialogs";
import { EmptyState, POSButton, SearchInput } from "@/ui/kit";
import { useActiveTableBills } from "../../plan/useActiveTableBills";
import { TableChoiceList } from "./TableChoiceList";
import { TablePickerPane } from "./TablePickerPane";

export type TableMove = "transfer" | "merge";

export interface TableMoveDialogProps {
  mode: TableMove;
  sourceTableId: string;
  busy?: boolean;
  /** The dialog stays until its caller closes it. */
  onDone: (tableId: string) => void;
  onClose: () => void;
}

const TEXTS = {
  transfer: {
    title: "Transferer la table",
    confirm: "Transferer",
    empty: "Aucune table libre disponible",
    Icon: ArrowRightLeft,
  },
  merge: {
    title: "Fusionner avec une autre table",
    confirm: "Fusionner",
    empty: "Aucune autre table occupee a fusionner",
    Icon: Merge,
  },
} as const;

/** Where a whole table goes: to a free one, or together with the guests of another. */
export function TableMoveDialog({ mode, sourceTableId, busy = false, onDone, onClose }: TableMoveDialogProps) {
  const tables = useStore(tableStore, (state) => state.tables);
  const sessions = useStore(tableStore, (state) => state.sessions);
  const [tableId, setTableId] = useState<string | null>(null);
  const [search, setSearch] = useState("");
  const [view, setView] = useTablePickerView();
  const { title, confirm, empty, Icon } = TEXTS[mode];
  const bills = useActiveTableBills();
  const servedElsewhere = useServedElsewhere(useMemo(() => byPlanTable(bills, tables), [bills, tables]));

  const isOffered = (id: string) => {
    if (mode === "transfer") return sessions[id] === undefined && !servedElsewhere.has(id);
    // Guests whom another device serves keep their bill there: who joins them sits down beside it.
    return sessions[id] !== undefined || servedElsewhere.get(id)?.isOrderAlone;
  };

  const candidates = tables.filter(({ id }) => id !== sourceTableId && isOffered(id));
  const isFound = textFinder(search.trim());
  const found = candidates.filter(({ name }) => isFound(name));
  // Another till or window may take the table meanwhile.
  const target = candidates.find(({ id }) => id === tableId);
  const pick = ({ id }: { id: string }) => setTableId(id);

  return (
    <ModalShell
      title={tr(title)}
      onClose={onClose}
      maxWidth={view === "list" || candidates.length === 0 ? "max-w-2xl" : "max-w-6xl"}
      footer={
        <POSButton
          variant="action"
          disabled={!target || busy}
          onClick={() => target && onDone(target.id)}
          className="w-full"
        >
          <Icon aria-hidden size={20} />
          {tr(confirm)}
        </POSButton>
      }
    >
      {candidates.length === 0 ? (
        <EmptyState title={tr(empty)} />
      ) : (
        <div className="flex flex-col gap-4">
          <div className="flex flex-wrap items-center gap-3">
            <SearchInput
              value={search}
              onChange={setSearch}
              onClear={() => setSearch("")}
              placeholder={tr("Rechercher une table...")}
              containerClassName="min-w-48 flex-1"
              className="h-11 text-base"
            />
            <ViewModeToggle view={view} onChange={setView} />
          </div>
          <TablePickerPane
            view={view}
            candidates={candidates}
            selectedTableId={target?.id ?? null}
            onPick={pick}
            list={
              found.length > 0 ? (
                <TableChoiceList
                  tables={found}
                  selectedTableId={target?.id ?? null}
                  onPick={pick}
                  isNarrow={view === "both"}
                />
              ) : (
                <p className="py-6 text-center text-muted">
                  {tr('Aucune table ne correspond a "{{p0}}"', { p0: search })}
                </p>
              )
            }
          />
        </div>
      )}
    </ModalShell>
  );
}
