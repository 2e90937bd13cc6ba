import { ArrowLeft, LayoutGrid, List, ReceiptText } from "lucide-react";
import { type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { heardOrders } from "@/core/orders/service/orderCaches";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import type { OrderDetailInputs } from "@/orders/detail/OrderDetailModal";
import { HistoryOrderPanel } from "@/orders/history/HistoryOrderPanel";
import { orderedText } from "@/payments/credits/owedText";
import { useOwedElsewhere } from "@/payments/credits/useOwedElsewhere";
import { otherTillsStore } from "@/tables/otherTills/otherTills";
import { useOtherTills } from "@/tables/otherTills/useOtherTills";
import type { TableBill } from "@/tables/store/billData";
import { tableStore } from "@/tables/store/tableStore";
import {
  type ExternalBillMethod,
  NO_TABLE_TO_COLLECT,
  resolveBillTable,
  TABLES_TO_COLLECT_TITLE,
  unadoptedBills,
  unpaidBillOrders,
} from "@/tables/sync/externalBills";
import { adoptExternalBill } from "@/tables/sync/tableStatusSync";
import { keepAim } from "@/ui/keyboard";
import { cn, ds, EmptyState, PageHeader, SegmentButton, SegmentedControl } from "@/ui/kit";
import { OtherTillDialog, type OtherTillDialogProps } from "../plan/OtherTillDialog";
import { CollectTableCard } from "./CollectTableCard";
import { OtherTableCard } from "./OtherTableCard";
import { payWaiterBill, priceWaiterBill } from "./payWaiterBill";
import {
  buildTablesToCollect,
  type CollectView,
  loadCollectView,
  otherTillsToCollect,
  saveCollectView,
} from "./tablesToCollect";
import { useBillRequestedBills } from "./useBillRequestedBills";
import { WaiterBillCard } from "./WaiterBillCard";

const VIEWS = [
  { view: "list", label: "Liste", Icon: List },
  { view: "grid", label: "Grille", Icon: LayoutGrid },
] as const;

const CollectViewToggle = ({ view, onChange }: { view: CollectView; onChange: (view: CollectView) => void }) => (
  <SegmentedControl role="group" aria-label={tr("Affichage des tables à encaisser")}>
    {VIEWS.map(({ view: value, label, Icon }) => (
      <SegmentButton key={value} active={value === view} onClick={() => onChange(value)} className="h-11 px-4 text-sm">
        <Icon aria-hidden size={16} />
        {tr(label)}
      </SegmentButton>
    ))}
  </SegmentedControl>
);

const Section = ({ title, view, children }: { title: string; view: CollectView; children: ReactNode }) => (
  <section className="flex flex-col gap-3">
    <h2 className="text-base font-semibold text-muted">{title}</h2>
    <div className={view === "grid" ? "grid items-start gap-3 sm:grid-cols-2 xl:grid-cols-3" : "flex flex-col gap-2"}>
      {children}
    </div>
  </section>
);

/** Everybody who still has to pay: the tables of this till, and those of the waiters' app that asked for the bill. */
export function TableBillsPage() {
  const navigate = useNavigate();
  const { can } = usePermissions();
  const tables = useStore(tableStore, (state) => state.tables);
  const sessions = useStore(tableStore, (state) => state.sessions);
  const { bills, error, refresh, noteDue } = useBillRequestedBills();
  const [view, setView] = useState(loadCollectView);
  const [openBillId, setOpenBillId] = useState<string | null>(null);
  const [elsewhere, setElsewhere] = useState<OtherTillDialogProps["table"] | null>(null);
  const owed = useOwedElsewhere();
  /** Who presses a table's button means all that it owes. */
  const [shown, show] = useState<Pick<OrderDetailInputs, "order" | "table">>();
  const list = useRef<HTMLDivElement>(null);
  // A table that is paid leaves the list, while a hand is on its way to the next one.
  useEffect(() => {
    const stops = [heardOrders, otherTillsStore].map((store) => store.subscribe(() => keepAim(list.current)));
    return () => stops.forEach((stop) => stop());
  }, []);
  const own = useMemo(() => buildTablesToCollect(tables, sessions), [tables, sessions]);
  /** The orders of which the server may be slow to say so, or away: nobody pays them twice meanwhile. */
  const [paidIds, setPaidIds] = useState<readonly string[]>([]);
  const external = useMemo(
    () =>
      unadoptedBills(bills, tables, sessions).filter((bill) =>
        unpaidBillOrders(bill).some(({ id }) => !paidIds.includes(id)),
      ),
    [bills, tables, sessions, paidIds],
  );

  const otherTills = otherTillsToCollect(useOtherTills(), external, { tables, sessions });

  const collect = async (bill: TableBill) => {
    // Its guests may have paid a part there.
    const openAt = unpaidBillOrders(bill).find((order) => order.openAt)?.openAt;
    if (openAt)
      return setElsewhere({ ...openAt, covers: bill.covers, left: bill.remainingAmount, taken: bill.paidAmount });

    const table = resolveBillTable(bill, tables);

    if (!table) {
      setOpenBillId(bill.id);
      const priced = await priceWaiterBill(bill);
      if (priced) noteDue(bill.id, priced.due);
      return refresh();
    }

    adoptExternalBill(table.id, bill);
    void navigate(`/tables/${table.id}`);
  };

  const pay = async (bill: TableBill, method: ExternalBillMethod) => {
    const paid = await payWaiterBill(bill, method, (due) => noteDue(bill.id, due));

    if (paid) {
      // The next table's may be open by now.
      setOpenBillId((current) => (current === bill.id ? null : current));
      setPaidIds((before) => [...before, ...paid]);
    }

    await refresh();
  };

  const changeView = (next: CollectView) => {
    setView(next);
    saveCollectView(next);
  };

  return (
    <div className="flex h-full bg-background text-main">
      <div
        ref={list}
        className={cn(
          "min-w-0 flex-1 overflow-y-auto",
          // The next table's button stays where it is when the panel goes, and beside what is said of the payment.
          owed.length > 0 && !shown && "lg:me-(--order-panel-width)",
        )}
      >
        <div className="mx-auto flex w-full max-w-7xl flex-col gap-5 p-4 md:p-6">
          <PageHeader
            title={tr(TABLES_TO_COLLECT_TITLE)}
            leading={
              <button
                type="button"
                aria-label={tr("Retour au plan de salle")}
                title={tr("Retour au plan de salle")}
                onClick={() => void navigate("/tables")}
                className={ds.iconButton}
              >
                <ArrowLeft aria-hidden size={20} />
              </button>
            }
            actions={<CollectViewToggle view={view} onChange={changeView} />}
          />
          {error && (
            <p role="alert" className={cn(ds.badge.base, ds.badge.warning, "h-auto rounded-md px-4 py-3 text-sm")}>
              {tr("Serveur injoignable : la liste peut être incomplète.")}
            </p>
          )}
          {own.length + external.length + owed.length + otherTills.length === 0 && !error && (
            <EmptyState icon={<ReceiptText size={36} />} title={tr(NO_TABLE_TO_COLLECT)} />
          )}
          {own.length > 0 && (
            <Section title={tr("Tables de la caisse ({{p0}})", { p0: own.length })} view={view}>
              {own.map((table) => (
                <CollectTableCard
                  key={table.tableId}
                  table={table}
                  view={view}
                  onCollect={() => void navigate(`/tables/${table.tableId}`)}
                />
              ))}
            </Section>
          )}
          {owed.length + otherTills.length > 0 && (
            <Section
              title={tr("Commandées sur un autre appareil ({{p0}})", { p0: owed.length + otherTills.length })}
              view={view}
            >
              {otherTills.map((table) => (
                <OtherTableCard
                  key={table.tableId}
                  name={table.tableName}
                  about={table.deviceName || tr("l’autre caisse")}
                  left={table.left}
                  view={view}
                  onCollect={() => setElsewhere(table)}
                />
              ))}
              {owed.map((table) => (
                <OtherTableCard
                  key={table.orders[0]?.id}
                  name={table.tableName}
                  about={orderedText(table)}
                  left={table.left}
                  view={view}
                  onCollect={() => table.orders[0] && show({ order: table.orders[0], table: table.orders })}
                />
              ))}
            </Section>
          )}
          {external.length > 0 && (
            <Section title={tr("Additions de l'app serveur ({{p0}})", { p0: external.length })} view={view}>
              {external.map((bill) => (
                <WaiterBillCard
                  key={bill.id}
                  bill={bill}
                  view={view}
                  isOpen={bill.id === openBillId}
                  mayCollect={can("process_payment")}
                  onCollect={() => void collect(bill)}
                  onPay={(method) => pay(bill, method)}
                  onCancel={() => setOpenBillId(null)}
                />
              ))}
            </Section>
          )}
        </div>
      </div>
      {shown && (
        <div className="absolute inset-0 z-10 lg:static lg:z-auto">
          <HistoryOrderPanel
            {...shown}
            // A payment may end while the next table's cash is counted.
            onClose={() => show((current) => (current?.order.id === shown.order.id ? undefined : current))}
            onChanged={() => undefined}
            onShow={(order) => show({ order })}
          />
        </div>
      )}
      {elsewhere && <OtherTillDialog table={elsewhere} query="?pay=1" onClose={() => setElsewhere(null)} />}
    </div>
  );
}
