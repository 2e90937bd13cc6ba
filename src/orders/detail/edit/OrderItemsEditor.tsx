import { Minus, Plus } from "lucide-react";
import { useRef, useState } from "react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { knowsAdditions } from "@/core/http/additions";
import { doOnce, OutcomeUnknown } from "@/core/http/doOnce";
import { mayHaveBeenDone } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { uuid } from "@/core/lib/ids";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { fetchOrder, type OrderItemsEdit } from "@/core/orders/service/orderService";
import { trainingGuard } from "@/core/training/trainingMode";
import { formatAmount, tr } from "@/i18n";
import { withKitchenPaper } from "@/kitchen/changes/kitchenChanges";
import { DialogFrame, DialogHeader } from "@/ui/dialogs";
import { DishDetails } from "@/ui/dishes/DishDetails";
import { cn, ds, POSButton } from "@/ui/kit";
import { useGaps } from "@/ui/page/useGaps";
import { followRefusal } from "../../ordersStore";
import { findEdit } from "./lostEdit";
import { useOrderDeals } from "./orderDeals";
import {
  itemsEditOf,
  knowsDealsOf,
  newTotal,
  type PendingAddition,
  withAddition,
  withQuantity,
} from "./pendingAdditions";
import { ProductChoice } from "./ProductChoice";

const ATTEMPTS = 3;

/** What was sent, as long as nobody knows whether it was done. */
interface Attempt {
  /** What the person had chosen then. */
  chosen: string;
  /** The order as it was just before it was sent. */
  before: Order;
  edit: OrderItemsEdit;
  key: string;
}

const row = "flex items-center gap-2 py-1.5";

function Lines({
  order,
  removed,
  onToggle,
}: {
  order: Order;
  removed: ReadonlySet<string>;
  onToggle: (id: string) => void;
}) {
  return (
    <ul className="divide-y divide-border text-sm">
      {order.items.map(({ id, quantity, name, options, note, totalPrice }) => {
        const isRemoved = removed.has(id);
        const isGivenBack = order.refundedItemIds?.includes(id);

        return (
          <li key={id} className={row}>
            <span className={cn("min-w-0 flex-1", isRemoved && "text-muted line-through")}>
              <span className="font-medium">
                {quantity}x {name}
              </span>
              <DishDetails options={options} note={note} />
            </span>
            <span className={cn("tabular-nums", isRemoved && "text-muted line-through")}>
              {formatAmount(totalPrice)}
            </span>
            {isGivenBack ? (
              <span className={cn(ds.badge.base, ds.badge.neutral)}>{tr("Remboursé")}</span>
            ) : (
              <POSButton
                variant="secondary"
                size="sm"
                data-taps="choose"
                data-meaning={isRemoved}
                aria-label={isRemoved ? undefined : tr("Retirer cet article")}
                onClick={() => onToggle(id)}
                className="shrink-0"
              >
                {isRemoved ? tr("Annuler") : tr("Retirer")}
              </POSButton>
            )}
          </li>
        );
      })}
    </ul>
  );
}

function Additions({
  additions,
  onChange,
}: {
  additions: readonly PendingAddition[];
  onChange: (key: string, change: 1 | -1) => void;
}) {
  const list = useRef<HTMLUListElement>(null);
  const places = useGaps(
    additions.map((addition) => ({ id: addition.key, ...addition })),
    list,
  );

  if (additions.length === 0) return null;

  return (
    <>
      <h3 className={cn(ds.text.sectionTitle, "mt-4")}>{tr("A ajouter ({{p0}})", { p0: additions.length })}</h3>
      <ul ref={list} className="divide-y divide-border text-sm">
        {places.map(({ id, quantity, name, price, selectedOptions, isGone }) => (
          <li key={id} className={cn(row, isGone && "invisible")}>
            <span className="min-w-0 flex-1">
              <span className="font-medium">
                {quantity}x {name}
              </span>
              <DishDetails options={selectedOptions} />
            </span>
            <span className="tabular-nums">{formatAmount(price * quantity)}</span>
            <button
              type="button"
              aria-label={tr("Diminuer la quantite")}
              title={tr("Diminuer")}
              onClick={() => onChange(id, -1)}
              className={ds.iconButton}
            >
              <Minus aria-hidden size={18} />
            </button>
            <button
              type="button"
              aria-label={tr("Augmenter la quantite")}
              title={tr("Augmenter")}
              onClick={() => onChange(id, 1)}
              className={ds.iconButton}
            >
              <Plus aria-hidden size={18} />
            </button>
          </li>
        ))}
      </ul>
    </>
  );
}

interface OrderItemsEditorProps<Saved> {
  order: Order;
  /** When it fails, the editor says so and stays as it is. The same edit comes with the same key. */
  send: (edit: OrderItemsEdit, key: string, before: Order) => Promise<Saved>;
  /** The same out of the changed order, when the answer was lost and the server does not give it again. */
  recover: (before: Order, changed: Order) => Saved | Promise<Saved>;
  onSaved: (saved: Saved) => void;
  onClose: () => void;
}

/** Takes lines out of an order and adds products to it. */
export function OrderItemsEditor<Saved>({ order, send, recover, onSaved, onClose }: OrderItemsEditorProps<Saved>) {
  const deals = useOrderDeals(order);
  const [marked, setMarked] = useState<ReadonlySet<string>>(new Set());
  const [additions, setAdditions] = useState<readonly PendingAddition[]>([]);
  const [isSaving, setSaving] = useState(false);
  const [unanswered, setUnanswered] = useState<Attempt>();
  // Another till may have taken a line out meanwhile, or given its money back.
  const removed = new Set(
    order.items.filter(({ id }) => marked.has(id) && !order.refundedItemIds?.includes(id)).map(({ id }) => id),
  );
  const hasChanges = removed.size > 0 || additions.length > 0;
  const amount = formatAmount(newTotal(order, removed, additions, deals));
  const total = hasChanges && !knowsDealsOf(order, deals) ? tr("environ {{p0}}", { p0: amount }) : amount;

  const toggle = (id: string) =>
    setMarked((current) => new Set(current.has(id) ? [...current].filter((each) => each !== id) : [...current, id]));

  const save = async () => {
    if (trainingGuard()) return;

    const chosen = JSON.stringify([[...marked], additions]);
    // The order may show the change by now although its answer was lost. Worked out anew it would be another edit, and
    // add the dish again.
    const seen = unanswered?.edit.ours?.seen ?? order.edition;
    const attemptAnew = (): Attempt => ({
      chosen,
      before: order,
      edit: { ...itemsEditOf(removed, additions), ours: { seen } },
      key: uuid(),
    });
    const attempt = unanswered?.chosen === chosen ? unanswered : attemptAnew();
    let last = unanswered ?? attempt;

    const sendAttempt = async () => {
      last = attempt;
      // What a colleague has taken out since it was shown is not what this edit has done.
      if (!knowsAdditions()) attempt.before = await fetchOrder(order.id);
      return send(attempt.edit, attempt.key, attempt.before);
    };

    const read = async () => {
      const changed = await findEdit(last.before, last.edit);
      return changed && recover(last.before, changed);
    };

    setSaving(true);

    try {
      const saved = await withKitchenPaper({ orderIds: [order.id] }, () =>
        doOnce(sendAttempt, { attempts: ATTEMPTS, read, isResumed: unanswered !== undefined }),
      );

      if (last !== attempt)
        toast(tr("Le premier essai était déjà enregistré. Ce que vous avez changé depuis ne l'est pas."), "warning");
      onSaved(saved);
    } catch (error) {
      // The editor shows the order as it is now: whoever saves once more has decided so.
      const isLeftToPerson = error instanceof OutcomeUnknown;
      setUnanswered(mayHaveBeenDone(error) && !isLeftToPerson ? last : undefined);
      followRefusal(error);
      toast(
        isLeftToPerson
          ? error.message
          : [tr("Erreur modification"), apiErrorMessage(error, "")].filter(Boolean).join(" — "),
        "error",
      );
    }

    setSaving(false);
  };

  return (
    <DialogFrame
      label={tr("Modifier la commande")}
      height="tall"
      maxWidth="max-w-5xl"
      onDismiss={isSaving ? undefined : onClose}
      holdsWork={hasChanges}
    >
      <DialogHeader onClose={onClose} isBusy={isSaving}>
        <div className="min-w-0 flex-1">
          <h2 className={cn(ds.text.dialogTitle, "truncate")}>
            {tr("Modifier commande #{{p0}}", { p0: getDisplayOrderNumber(order) })}
          </h2>
          <p className="text-sm text-muted tabular-nums">
            {tr("Total actuel : {{p0}} · Nouveau : {{p1}}", { p0: formatAmount(order.totalAmount), p1: total })}
          </p>
        </div>
      </DialogHeader>
      <div className="grid min-h-0 flex-1 grid-cols-1 grid-rows-[minmax(0,2fr)_minmax(0,3fr)] gap-4 p-4 md:grid-cols-[minmax(0,2fr)_minmax(0,3fr)] md:grid-rows-1">
        <div className="min-h-0 overflow-y-auto overscroll-contain">
          <h3 className={ds.text.sectionTitle}>{tr("Articles actuels")}</h3>
          <Lines order={order} removed={removed} onToggle={toggle} />
          <Additions
            additions={additions}
            onChange={(key, change) => setAdditions((current) => withQuantity(current, key, change))}
          />
        </div>
        <ProductChoice
          serviceMode={order.serviceMode}
          onAdd={(product, price, options) => setAdditions((current) => withAddition(current, product, price, options))}
        />
      </div>
      <footer className="flex shrink-0 flex-wrap items-center justify-between gap-3 border-t border-border px-5 py-3">
        <p className="text-sm text-muted">
          {tr("Modifications : ")}
          {removed.size}
          {tr(" retire(s), ")}
          {additions.length}
          {tr(" ajoute(s)")}
        </p>
        <div className={ds.dialogActions}>
          <POSButton variant="secondary" disabled={isSaving} onClick={onClose}>
            {tr("Annuler")}
          </POSButton>
          <POSButton variant="action" disabled={isSaving || (!hasChanges && !unanswered)} onClick={() => void save()}>
            {isSaving ? tr("Enregistrement...") : tr("Enregistrer ({{p0}})", { p0: total })}
          </POSButton>
        </div>
      </footer>
    </DialogFrame>
  );
}
