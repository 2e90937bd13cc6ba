import { Minus, Plus } from "lucide-react";
import { useState } from "react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { owedText } from "@/payments/credits/owedText";
import { useOwedElsewhere } from "@/payments/credits/useOwedElsewhere";
import { useOtherTills } from "@/tables/otherTills/useOtherTills";
import { notedGuests } from "@/tables/reservations/tableReservations";
import { useTodayReservations } from "@/tables/reservations/useTodayReservations";
import { tableStore } from "@/tables/store/tableStore";
import { useNow } from "@/ui/date/useNow";
import { DialogFrame, DialogHeader } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { useIsShown } from "@/ui/page/useIsShown";
import type { CartState } from "../cart/cartDraft";
import { CartStore } from "../cart/CartStore";
import { NotedGuests } from "./NotedGuests";
import { sendCartToTable } from "./sendCartToTable";
import { TableList } from "./TableList";
import { TablePlanPicker } from "./TablePlanPicker";
import { useTablePickerView } from "./useTablePickerView";
import { ViewModeToggle } from "./ViewModeToggle";

export interface SendToTableDialogProps {
  onClose: () => void;
}

const MAX_COVERS = 50;

/** What the guests were told at the counter, and must be asked for once more at the table. */
function leftBehind({ customer, customerGroup, loyalty, creditNote, tip }: CartState): string {
  const parts = [
    customer && (customer.name || tr("Client")),
    customerGroup && tr("remise {{p0}}", { p0: customerGroup.name }),
    loyalty && tr("points fidélité"),
    creditNote && tr("avoir {{p0}}", { p0: creditNote.code }),
    tip > 0 && tr("pourboire"),
  ];

  return parts.filter(Boolean).join(", ");
}

/** Turns the cart into a table's order: the kitchen gets it now, the table pays later. */
export function SendToTableDialog({ onClose }: SendToTableDialogProps) {
  const [view, setView] = useTablePickerView();
  const [tableId, setTableId] = useState<string | null>(null);
  const [covers, setCovers] = useState(2);
  const [isSending, setSending] = useState(false);
  const tables = useStore(tableStore, (state) => state.tables);
  const table = tables.find(({ id }) => id === tableId);
  const isOccupied = useStore(tableStore, (state) => tableId !== null && state.sessions[tableId] !== undefined);
  const otherTills = useOtherTills();
  const elsewhere = isOccupied || tableId === null ? undefined : otherTills.get(tableId);
  const owed = useOwedElsewhere().filter((ordered) => ordered.tableId === tableId && tableId !== null);
  const reservations = useTodayReservations();
  const now = useNow("server", 60_000);
  const left = useStore(CartStore, leftBehind);
  const isCartEmpty = useStore(CartStore, (state) => state.items.length === 0);
  const isShown = useIsShown();

  const send = async () => {
    if (!table) return;

    setSending(true);
    const isMoved = await sendCartToTable(table, covers, elsewhere);
    // The kitchen may answer late: closed meanwhile, this dialog must not close the one of the next order.
    if (!isShown.current) return;

    setSending(false);
    if (isMoved) onClose();
  };

  const sendLabel = table ? tr("Envoyer en cuisine sur {{p0}}", { p0: table.name }) : tr("Choisis une table");
  const showsPlan = view !== "list";
  const isOpening = table && !isOccupied && !elsewhere;
  const pick = ({ id }: { id: string }) => setTableId(id);
  const stepButton = cn(ds.iconButton, "border border-border bg-surface text-main");

  return (
    <DialogFrame
      label={tr("Envoyer à une table")}
      onEscape={onClose}
      // As high as it will be: what is said of the chosen table would move the others under the finger.
      height="tall"
      {...(showsPlan ? { maxWidth: "max-w-6xl", className: "md:max-h-none" } : { maxWidth: "max-w-2xl" })}
    >
      <DialogHeader onClose={onClose} className="flex-wrap gap-y-2">
        <h2 className={cn(ds.text.dialogTitle, "min-w-0 flex-1")}>{tr("Envoyer à une table")}</h2>
        <ViewModeToggle view={view} onChange={setView} className="max-sm:order-1 max-sm:w-[calc(100%-12px)]" />
      </DialogHeader>
      <p className="shrink-0 px-5 pt-3 text-sm text-muted">
        {tr("Les articles partent en cuisine sur cette table. Tu encaisseras ensuite depuis la table.")}
      </p>
      <div
        className={cn(
          "min-h-0 flex-1 p-5 pt-3",
          view === "both" ? "flex gap-4 max-md:flex-col" : "",
          view === "list" && "overflow-y-auto overscroll-contain",
        )}
      >
        {view === "both" && (
          <div className="shrink-0 overflow-y-auto overscroll-contain max-md:max-h-[40%] md:w-72">
            <TableList selectedTableId={tableId} onPick={pick} isNarrow />
          </div>
        )}
        {view === "list" && <TableList selectedTableId={tableId} onPick={pick} isNarrow={false} />}
        {showsPlan && (
          <div className="size-full min-h-0 min-w-0 flex-1">
            <TablePlanPicker selectedTableId={tableId} onPick={pick} />
          </div>
        )}
      </div>
      <footer className="flex shrink-0 flex-wrap items-center justify-end gap-3 border-t border-border px-5 py-3">
        {elsewhere && (
          <p role="status" className="min-w-0 flex-1 basis-64 text-sm text-muted">
            {tr("Ouverte sur {{p0}}", { p0: elsewhere.deviceName || tr("l’autre caisse") })}.{" "}
            {tr(
              "En la reprenant ici, vous continuez avec tout ce qui y est commandé et payé. L’autre caisse n’encaisse plus cette table.",
            )}
          </p>
        )}
        {left && (
          <p className="min-w-0 flex-1 basis-64 text-sm text-warning">
            {tr("Ne suit pas à la table : {{p0}}.", { p0: left })}
          </p>
        )}
        {owed.length > 0 && (
          <p role="status" className="min-w-0 flex-1 basis-64 text-sm text-warning">
            {owed.map(owedText).join(" · ")}
          </p>
        )}
        {isOpening && (
          <div className="max-h-[40dvh] w-full overflow-y-auto empty:hidden">
            <NotedGuests guests={notedGuests(reservations, table.id, tables, now)} />
          </div>
        )}
        {isOpening && (
          <div className="me-auto flex items-center gap-2">
            <span className="font-semibold">{tr("Couverts")}</span>
            <button
              type="button"
              aria-label={tr("Moins")}
              disabled={covers <= 1}
              onClick={() => setCovers(covers - 1)}
              className={stepButton}
            >
              <Minus aria-hidden size={18} />
            </button>
            <output className="min-w-9 text-center text-xl font-bold tabular-nums">{covers}</output>
            <button
              type="button"
              aria-label={tr("Plus")}
              disabled={covers >= MAX_COVERS}
              onClick={() => setCovers(covers + 1)}
              className={stepButton}
            >
              <Plus aria-hidden size={18} />
            </button>
          </div>
        )}
        <POSButton
          variant="action"
          disabled={!table || isSending || isCartEmpty}
          onClick={() => void send()}
          className="max-sm:w-full sm:min-w-72"
        >
          {isSending ? tr("Envoi...") : sendLabel}
        </POSButton>
      </footer>
    </DialogFrame>
  );
}
