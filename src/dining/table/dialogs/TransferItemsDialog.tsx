import { Check } from "lucide-react";
import { useState } from "react";
import { tr } from "@/i18n";
import { QuantityStepper } from "@/payments/discounts/QuantityStepper";
import { useTablePickerView } from "@/register/table/useTablePickerView";
import { unpaidQuantity } from "@/tables/rules/lines";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableLine } from "@/tables/store/tableData";
import { ModalShell } from "@/ui/dialogs";
import { DishDetails } from "@/ui/dishes/DishDetails";
import { cn, ds, POSButton } from "@/ui/kit";
import { TargetTable } from "./TargetTable";
import { useTablesHere } from "./useTablesHere";

export interface MovedUnits {
  item: TableLine;
  quantity: number;
}

export interface TransferItemsDialogProps {
  lines: readonly TableLine[];
  tables: readonly FloorTable[];
  busy: boolean;
  onConfirm: (selection: MovedUnits[], table: FloorTable) => void;
  onClose: () => void;
}

/** Moves some of a table's articles to another table. */
export function TransferItemsDialog({ lines, tables: known, busy, onConfirm, onClose }: TransferItemsDialogProps) {
  const tables = useTablesHere(known);
  const [chosen, setChosen] = useState<Readonly<Record<string, number>>>({});
  const [tableId, setTableId] = useState<string | null>(null);
  const [view, setView] = useTablePickerView();
  const open = lines.filter((line) => unpaidQuantity(line) > 0);
  const unitsOf = (line: TableLine) => Math.min(chosen[line.id] ?? 0, unpaidQuantity(line));
  const selection = open.map((item) => ({ item, quantity: unitsOf(item) })).filter(({ quantity }) => quantity > 0);
  const count = selection.reduce((sum, { quantity }) => sum + quantity, 0);
  const isAllChosen = open.every((line) => unitsOf(line) === unpaidQuantity(line));
  const table = tables.find(({ id }) => id === tableId);
  const choose = (line: TableLine, quantity: number) => setChosen((before) => ({ ...before, [line.id]: quantity }));

  const label = () => {
    if (busy) return tr("Envoi...");

    return table
      ? tr("Transférer {{p0}} article(s) sur {{p1}}", { p0: count, p1: table.name })
      : tr("Choisis une table");
  };

  return (
    <ModalShell
      title={tr("Transférer des articles")}
      onClose={onClose}
      maxWidth={view === "list" ? "max-w-3xl" : "max-w-6xl"}
      footer={
        <POSButton
          variant="action"
          disabled={busy || count === 0 || !table}
          onClick={() => table && onConfirm(selection, table)}
          className="w-full"
        >
          {label()}
        </POSButton>
      }
    >
      <div className="flex flex-col gap-5">
        <section>
          <div className="mb-2 flex items-center justify-between gap-3">
            <h3 className={ds.text.sectionTitle}>{tr("Articles à transférer")}</h3>
            <POSButton
              variant="ghost"
              size="sm"
              data-taps="choose"
              data-meaning={isAllChosen}
              onClick={() =>
                setChosen(isAllChosen ? {} : Object.fromEntries(open.map((line) => [line.id, unpaidQuantity(line)])))
              }
              className="text-action-text"
            >
              {isAllChosen ? tr("Tout désélectionner") : tr("Tout sélectionner")}
            </POSButton>
          </div>
          <ul className="rounded-md border border-border">
            {open.map((line) => {
              const units = unitsOf(line);
              const max = unpaidQuantity(line);
              const detailsId = `details-${line.id}`;

              return (
                <li
                  key={line.id}
                  className={cn(
                    "flex flex-wrap items-center gap-x-3 border-b border-border pe-2 last:border-b-0",
                    units > 0 && "bg-action/10",
                  )}
                >
                  <button
                    type="button"
                    role="checkbox"
                    aria-checked={units > 0}
                    aria-label={line.name}
                    aria-describedby={detailsId}
                    onClick={() => choose(line, units > 0 ? 0 : max)}
                    className="flex min-h-14 min-w-40 flex-1 items-center gap-3 px-3 py-2 text-start focus-visible:-outline-offset-2"
                  >
                    <span
                      aria-hidden
                      className={cn(
                        "flex size-6 shrink-0 items-center justify-center rounded-sm border-2",
                        units > 0 ? "border-action bg-action text-action-foreground" : "border-muted",
                      )}
                    >
                      {units > 0 && <Check size={16} strokeWidth={3} />}
                    </span>
                    <span className="min-w-0">
                      <span className="block font-medium break-words">{line.name}</span>
                      <DishDetails
                        id={detailsId}
                        options={line.selectedOptions}
                        note={line.note}
                        discount={line.lineDiscount}
                      />
                      <span className="block text-sm text-muted">
                        {line.sent ? tr("Envoyé en cuisine") : tr("Pas encore envoyé")} ·{" "}
                        {tr("{{p0}} sur la table", { p0: max })}
                      </span>
                    </span>
                  </button>
                  {/* Under the name where there is no room beside it. */}
                  <div className="ms-auto py-1.5">
                    <QuantityStepper
                      value={units}
                      min={0}
                      max={max}
                      onChange={(quantity) => choose(line, quantity)}
                      lessLabel={tr("Moins : {{p0}}", { p0: line.name })}
                      moreLabel={tr("Plus : {{p0}}", { p0: line.name })}
                    />
                  </div>
                </li>
              );
            })}
          </ul>
        </section>
        <TargetTable tables={tables} selectedTableId={tableId} onPick={setTableId} view={view} onView={setView} />
      </div>
    </ModalShell>
  );
}
