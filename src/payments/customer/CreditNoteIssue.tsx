import { useEffect, useRef, useState } from "react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { readDecimal } from "@/core/lib/money";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { isPaid } from "@/core/orders/orderActs";
import { fetchOrders } from "@/core/orders/service/orderService";
import { trainingGuard } from "@/core/training/trainingMode";
import { dateLocale, formatMoney, tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import { loadFailureText } from "@/ui/page/loadFailureText";
import type { CreditNote } from "../credits/creditNotes";
import { useCreditNoteIssue } from "./useCreditNoteIssue";

const MAX_RESULTS = 5;

interface Draft {
  order: Order;
  amount: string;
  reason: string;
}

const money = (amount: number) => formatMoney(amount, { compact: true });

/** Owes a customer something on an order that they paid. */
export function CreditNoteIssue({
  search,
  onSearchChange,
}: {
  search: string;
  onSearchChange: (search: string) => void;
}) {
  const [orders, setOrders] = useState<Order[]>([]);
  const [draft, setDraft] = useState<Draft | null>(null);
  const [created, setCreated] = useState<CreditNote | null>(null);
  const [error, setError] = useState<string | null>(null);
  const { issue, dialog } = useCreditNoteIssue();
  const [busy, setBusy] = useState<"searching" | "creating" | null>(null);

  const find = async () => {
    if (!search.trim() || busy) return;

    setBusy("searching");
    setError(null);
    setDraft(null);
    setCreated(null);

    try {
      const { orders: found, isLastSeen } = await fetchOrders(1, MAX_RESULTS, search.trim());
      const paid = found.filter(isPaid);
      setOrders(paid);
      if (paid.length === 0)
        setError(
          isLastSeen ? tr("Aucune parmi les dernières commandes vues ici") : tr("Aucune commande payee trouvee"),
        );
    } catch (failure) {
      setOrders([]);
      setError(loadFailureText(failure));
    }

    setBusy(null);
  };

  const choose = (order: Order) => {
    setDraft({ order, amount: order.totalAmount.toFixed(2), reason: "" });
    setCreated(null);
    setError(null);
  };

  const create = async () => {
    if (!draft?.reason.trim() || busy) return;

    const amount = readDecimal(draft.amount);

    if (!(Number.isFinite(amount) && amount > 0)) {
      setError(tr("Erreur lors de la creation de l avoir"));
      return;
    }

    // A credit note is money that the restaurant owes, also when somebody was only practising.
    if (trainingGuard()) return;

    setBusy("creating");
    setError(null);

    try {
      const note = await issue({ orderId: draft.order.id, amount, reason: draft.reason.trim() });
      if (!note) return;

      setCreated(note);
      setDraft(null);
      setOrders([]);
      onSearchChange("");
      notifStore
        .getState()
        .addNotif(tr("Avoir {{p0}} cree ({{p1}})", { p0: note.code, p1: money(note.amount) }), "success");
    } catch {
      setError(tr("Erreur lors de la creation de l avoir"));
    } finally {
      setBusy(null);
    }
  };

  return (
    <>
      {dialog}
      <p className="text-muted">{tr("Depuis une commande payee")}</p>
      <div className="flex flex-col gap-2">
        <input
          type="text"
          value={search}
          onChange={(event) => onSearchChange(event.target.value)}
          onKeyDown={(event) => {
            if (event.key === "Enter") void find();
          }}
          placeholder={tr("N° commande, client...")}
          aria-label={tr("N° commande, client...")}
          autoComplete="off"
          enterKeyHint="search"
          className={cn(ds.form.input, "h-12 text-base")}
        />
        <POSButton variant="secondary" disabled={busy !== null || !search.trim()} onClick={() => void find()}>
          {busy === "searching" ? "..." : tr("Rechercher commande")}
        </POSButton>
      </div>
      {created && (
        <div role="status" className="rounded-md border border-border bg-surface-2 p-4">
          <p className="text-sm font-semibold text-success">{tr("Avoir cree")}</p>
          <p className="flex flex-wrap items-baseline justify-between gap-2 text-2xl font-bold tabular-nums">
            <span className="select-text">{created.code}</span>
            <span>{money(created.amount)}</span>
          </p>
        </div>
      )}
      {orders.length > 0 && (
        <ul className="flex flex-col gap-2">
          {orders.map((order) => (
            <li key={order.id}>
              <OrderChoice order={order} isChosen={order.id === draft?.order.id} onChoose={choose} />
            </li>
          ))}
        </ul>
      )}
      {draft && (
        <DraftFields
          key={draft.order.id}
          draft={draft}
          onChange={setDraft}
          isCreating={busy === "creating"}
          disabled={busy !== null}
          onCreate={() => void create()}
        />
      )}
      {error && (
        <p role="alert" className="font-medium text-error">
          {error}
        </p>
      )}
    </>
  );
}

function OrderChoice({
  order,
  isChosen,
  onChoose,
}: {
  order: Order;
  isChosen: boolean;
  onChoose: (order: Order) => void;
}) {
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      onClick={() => onChoose(order)}
      className={cn(
        ds.focusRing,
        "flex min-h-12 w-full items-center gap-3 rounded-md border px-3 py-2 text-start transition-colors",
        isChosen ? "border-action-text bg-action/10" : "border-border can-hover:bg-surface-2",
      )}
    >
      <span className="font-semibold">{`#${getDisplayOrderNumber(order)}`}</span>
      <span className="flex-1 text-sm text-muted">{new Date(order.createdAt).toLocaleDateString(dateLocale())}</span>
      <span className="font-semibold tabular-nums">{money(order.totalAmount)}</span>
    </button>
  );
}

interface DraftFieldsProps {
  draft: Draft;
  onChange: (draft: Draft) => void;
  isCreating: boolean;
  disabled: boolean;
  onCreate: () => void;
}

function DraftFields({ draft, onChange, isCreating, disabled, onCreate }: DraftFieldsProps) {
  const fields = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // On a low screen they open below what the dialog shows. Newer browsers answer with a promise: no clean-up.
    void fields.current?.scrollIntoView({ block: "nearest" });
  }, []);

  return (
    <div ref={fields} className="flex flex-col gap-2">
      <label className="flex flex-col gap-1.5">
        <span className={ds.form.label}>{tr("Montant")}</span>
        <input
          type="text"
          inputMode="decimal"
          autoComplete="off"
          value={draft.amount}
          onChange={(event) => onChange({ ...draft, amount: event.target.value })}
          className={cn(ds.form.input, "h-12 text-lg font-semibold tabular-nums")}
        />
      </label>
      <input
        type="text"
        value={draft.reason}
        onChange={(event) => onChange({ ...draft, reason: event.target.value })}
        placeholder={tr("Motif de l avoir")}
        aria-label={tr("Motif de l avoir")}
        autoComplete="off"
        className={cn(ds.form.input, "h-12 text-base")}
      />
      <POSButton variant="action" disabled={disabled || !draft.reason.trim()} onClick={onCreate}>
        {isCreating ? tr("Creation...") : tr("Creer l avoir")}
      </POSButton>
    </div>
  );
}
