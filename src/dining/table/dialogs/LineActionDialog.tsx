import { useId, useState } from "react";
import { tr } from "@/i18n";
import { QuantityStepper } from "@/payments/discounts/QuantityStepper";
import { useTablePickerView } from "@/register/table/useTablePickerView";
import { unpaidQuantity } from "@/tables/rules/lines";
import { TABLE_CANCEL_REASONS } from "@/tables/rules/texts";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableLine } from "@/tables/store/tableData";
import { ModalShell } from "@/ui/dialogs";
import { DishDetails } from "@/ui/dishes/DishDetails";
import { cn, ds, POSButton } from "@/ui/kit";
import { TargetTable } from "./TargetTable";
import { useTablesHere } from "./useTablesHere";

export interface LineActionAnswer {
  quantity: number;
  reason: string;
  toTable?: FloorTable;
}

export interface LineActionDialogProps {
  mode: "cancel" | "transfer";
  line: TableLine;
  /** The tables that units may move to. */
  tables: readonly FloorTable[];
  busy: boolean;
  onConfirm: (answer: LineActionAnswer) => void;
  onClose: () => void;
}

/** Cancels some units of a line, or moves them to another table. */
export function LineActionDialog({ mode, line, tables: known, busy, onConfirm, onClose }: LineActionDialogProps) {
  const isCancel = mode === "cancel";
  const tables = useTablesHere(known);
  const max = unpaidQuantity(line);
  const [chosenQuantity, setQuantity] = useState(1);
  // Units may be paid or cancelled elsewhere while the dialog is open.
  const quantity = Math.min(chosenQuantity, max);
  /** None for a reason of one's own. */
  const [chosen, setChosen] = useState<string | null>(() => TABLE_CANCEL_REASONS[0] ?? null);
  const [text, setText] = useState("");
  const [tableId, setTableId] = useState<string | null>(null);
  const [view, setView] = useTablePickerView();
  const id = useId();
  const toTable = tables.find((table) => table.id === tableId);
  const reason = chosen ?? text.trim();
  const isReady = quantity > 0 && (isCancel ? reason !== "" : toTable !== undefined);

  const label = () => {
    if (busy) return tr("Envoi...");
    if (isCancel) return tr("Annuler {{p0}} article(s)", { p0: quantity });
    return toTable ? tr("Transférer sur {{p0}}", { p0: toTable.name }) : tr("Choisis une table");
  };

  const pickerWidth = view === "list" ? "max-w-2xl" : "max-w-6xl";

  return (
    <ModalShell
      title={isCancel ? tr("Annuler un article") : tr("Transférer sur une autre table")}
      onClose={onClose}
      maxWidth={isCancel ? "max-w-md" : pickerWidth}
      footer={
        <POSButton
          variant={isCancel ? "danger" : "action"}
          disabled={busy || !isReady}
          onClick={() => onConfirm({ quantity, reason, ...(toTable ? { toTable } : {}) })}
          className="w-full"
        >
          {label()}
        </POSButton>
      }
    >
      <div className="flex flex-col gap-4">
        <div className="flex flex-wrap items-center justify-between gap-3">
          <div className="min-w-0 flex-1">
            <span className="block font-display text-lg font-bold break-words">{line.name}</span>
            <DishDetails options={line.selectedOptions} note={line.note} discount={line.lineDiscount} />
          </div>
          <QuantityStepper
            value={quantity}
            max={max}
            onChange={setQuantity}
            lessLabel={tr("Moins")}
            moreLabel={tr("Plus")}
          />
        </div>
        {isCancel ? (
          <div>
            <span id={id} className={ds.form.label}>
              {tr("Motif")}
            </span>
            <div role="group" aria-labelledby={id} className="mt-1.5 flex flex-col gap-2">
              {[...TABLE_CANCEL_REASONS, null].map((option) => (
                <button
                  key={option ?? ""}
                  type="button"
                  aria-pressed={option === chosen}
                  onClick={() => setChosen(option)}
                  className={cn(
                    "focus-halo min-h-12 rounded-md border px-4 text-start font-medium",
                    option === chosen
                      ? "border-action-text bg-action/10 text-action-text"
                      : "border-border bg-surface can-hover:bg-surface-2",
                  )}
                >
                  {tr(option ?? "Autre")}
                </button>
              ))}
            </div>
            {chosen === null && (
              <input
                autoFocus
                aria-label={tr("Motif")}
                placeholder={tr("Motif de l’annulation")}
                maxLength={200}
                value={text}
                onChange={(event) => setText(event.target.value)}
                className={cn(ds.form.input, "mt-2")}
              />
            )}
          </div>
        ) : (
          <>
            {/* Below the plan, a tablet would not show it: the cook's paper sends the dish to the former table. */}
            {line.sent && (
              <p className="text-sm text-muted">
                {tr("Déjà envoyé en cuisine : il part sur l’autre table sans nouveau bon.")}
              </p>
            )}
            <TargetTable tables={tables} selectedTableId={tableId} onPick={setTableId} view={view} onView={setView} />
          </>
        )}
        {isCancel && line.sent && (
          <p className="text-sm text-muted">
            {tr("Déjà envoyé en cuisine : l’annulation est enregistrée avec son motif et reste visible sur la table.")}
          </p>
        )}
      </div>
    </ModalShell>
  );
}
