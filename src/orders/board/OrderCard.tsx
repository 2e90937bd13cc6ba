import { Bike, type LucideIcon, ShoppingBag, StickyNote, Undo2, Utensils } from "lucide-react";
import { type ComponentProps, memo, useState } from "react";
import { useStore } from "zustand";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { asText } from "@/core/lib/json";
import { isUnpaidKitchenOrder } from "@/core/orders/classifyOrders";
import { keptBalancesStore } from "@/core/orders/keptBalances";
import { isPaidPriceLine, type Order, type OrderItem, type OrderStatus } from "@/core/orders/order";
import { balanceOf, isLastCent, leftToPay } from "@/core/orders/owedFor";
import { keepLeftOut } from "@/core/orders/texts/leftOutName";
import { optionSummaryText } from "@/core/orders/texts/optionText";
import { trainingGuard } from "@/core/training/trainingMode";
import { orUnknown, tr } from "@/i18n";
import { firstTicketNumber, takenBackStore, withoutTakenBack } from "@/kitchen/tickets/cooksOfOrder";
import { useOwed } from "@/payments/credits/useOwed";
import { orderSourceBadge, serviceModeBadge } from "@/printing/model/orderBadges";
import { tableStore } from "@/tables/store/tableStore";
import { tableLabel } from "@/tables/tableName";
import { tableOfOrder } from "@/tables/tableOfOrder";
import { useNow } from "@/ui/date/useNow";
import { DishNote } from "@/ui/dishes/DishNote";
import { cn, ds, POSButton } from "@/ui/kit";
import { useOwedOrder } from "../detail/useOwedOrder";
import { takerOf, useTaker } from "../money/takerOf";
import { ordersStore } from "../ordersStore";
import { ELAPSED_REDRAW_MS, ElapsedBadge } from "./ElapsedBadge";
import { formatBoardAmount, minutesSince, moreItemsLabel, paymentUrgency } from "./orderCardTexts";
import { OrderNoteDialog } from "./OrderNoteDialog";
import { type QuickCard, UnfinishedPayment } from "./UnfinishedPayment";

const SHOWN_ITEMS = 4;

export interface OrderCardProps extends QuickCard {
  order: Order;
  onTap: (order: Order) => void;
  /** "held" shows only what the kitchen has not been sent yet. */
  view?: "default" | "held";
  showSendToKitchenAction?: boolean;
  showKitchenProgressActions?: boolean;
}

interface NextStep {
  status: OrderStatus;
  label: string;
  name?: string;
}

function nextStep({
  order,
  view,
  showSendToKitchenAction,
  showKitchenProgressActions,
}: OrderCardProps): NextStep | undefined {
  if (view === "held") return undefined;
  if (order.status === "PAID" && showSendToKitchenAction)
    return { status: "PREPARING", label: tr("Lancer"), name: tr("Envoyer en cuisine") };
  if (order.status === "PREPARING" && showKitchenProgressActions) return { status: "READY", label: tr("Prêt") };
  if (order.status === "READY" && showKitchenProgressActions) return { status: "COMPLETED", label: tr("Remettre") };
  return undefined;
}

const SERVICE_ICONS: Readonly<Record<string, LucideIcon>> = { DELIVERY: Bike, TAKEAWAY: ShoppingBag };

function ServiceIcon({ serviceMode, paymentMethod }: Order) {
  const Icon = SERVICE_ICONS[paymentMethod === "DELIVERY" ? paymentMethod : (serviceMode ?? "")] ?? Utensils;
  return <Icon aria-hidden size={16} className="shrink-0" />;
}

const EDGES: Partial<Record<OrderStatus, string>> = {
  AWAITING_PAYMENT: "border-t-warning-solid",
  PREPARING: "border-t-info",
  READY: "border-t-success",
};

function Items({ order, items, isHeldView }: { order: Order; items: readonly OrderItem[]; isHeldView: boolean }) {
  const [sendingId, setSendingId] = useState<string>();

  const send = async (itemId: string) => {
    if (trainingGuard()) return;
    setSendingId(itemId);
    await ordersStore
      .getState()
      .fireHeldItem(order.id, itemId)
      .catch(() => undefined);
    setSendingId(undefined);
  };

  // A dish with a remark stands there however many come before it: an allergy is read by who only looks at the card.
  const shown = items.filter(({ note }, index) => index < SHOWN_ITEMS || note);
  const more = moreItemsLabel(items.length - shown.length);

  return (
    <ul className="space-y-1 text-sm">
      {shown.map(({ id, quantity, name, options, note, isHeld }) => (
        // Of two like dishes, each says all that it is: its controls go below what has no room beside them.
        <li key={id} className="flex flex-wrap items-center justify-end gap-x-2">
          <span className="min-w-0 flex-auto wrap-break-word">
            <span className="text-muted">{quantity}×</span> <span className="font-medium uppercase">{name}</span>{" "}
            <span className="text-muted">{keepLeftOut(optionSummaryText(options))}</span>
          </span>
          {note && (
            <span className="basis-full">
              <DishNote note={note} />
            </span>
          )}
          {isHeld && !isHeldView && (
            <span className={cn(ds.badge.base, ds.badge.neutral, "px-2 py-0.5")}>{tr("plus tard")}</span>
          )}
          {isHeld && (
            <POSButton variant="secondary" size="sm" disabled={sendingId === id} onClick={() => void send(id)}>
              {sendingId === id ? "..." : tr("Envoyer")}
            </POSButton>
          )}
        </li>
      ))}
      {more && <li className="text-muted">{more}</li>}
    </ul>
  );
}

function Note({ note }: { note: string }) {
  const [isOpen, setOpen] = useState(false);

  return (
    <>
      <button
        type="button"
        data-no-drag
        onClick={() => setOpen(true)}
        className="focus-halo flex min-h-11 w-full items-center gap-2 rounded-md bg-warning-solid/15 px-2.5 text-start text-sm text-warning"
      >
        <StickyNote aria-hidden size={16} className="shrink-0" />
        <span className="truncate">{note}</span>
      </button>
      {isOpen && <OrderNoteDialog note={note} onClose={() => setOpen(false)} />}
    </>
  );
}

/** Who is paying at this moment must not be asked for the money a second time. */
function UnpaidBadge({ order }: { order: Order }) {
  const { isUnderWay } = useTaker(order);

  return (
    <span className={cn(ds.badge.base, ds.badge.warning, "ms-auto px-2 py-0.5")}>
      {isUnderWay ? tr("Paiement en cours") : tr("À régler")}
    </span>
  );
}

function Footer({ order, amount, step }: { order: Order; amount: number | undefined; step: NextStep | undefined }) {
  const [isMoving, setMoving] = useState(false);
  const { advanceStatus, revertStatus } = ordersStore.getState();

  const move = async (action: () => Promise<void>) => {
    if (trainingGuard()) return;
    setMoving(true);
    await action().catch(() => undefined);
    setMoving(false);
  };

  const back = tr("Retour (pas encore pret)");

  return (
    <div className="flex flex-wrap items-center justify-end gap-2">
      <span className="me-auto font-display text-lg font-bold tabular-nums">
        {orUnknown(amount, formatBoardAmount)}
      </span>
      {step && order.status === "READY" && !order.isFinalized && (
        <button
          type="button"
          title={back}
          aria-label={back}
          disabled={isMoving}
          onClick={() => void move(() => revertStatus(order.id))}
          className={ds.iconButton}
        >
          <Undo2 aria-hidden size={18} />
        </button>
      )}
      {step && (
        <POSButton
          size="sm"
          data-meaning={step.status}
          aria-label={step.name}
          disabled={isMoving}
          onClick={() => void move(() => advanceStatus(order.id, step.status))}
          className="px-4"
        >
          {isMoving ? "..." : step.label}
        </POSButton>
      )}
    </div>
  );
}

/** Its buttons take money: what the cashier asks for is what is booked, with the tip and without a deposit. */
function AwaitingFooter({
  order: shown,
  step,
  ...payment
}: Omit<ComponentProps<typeof UnfinishedPayment>, "isDueUnknown"> & { step: NextStep | undefined }) {
  const { order, isUnknown } = useOwedOrder(shown);

  return (
    <>
      <Footer order={order} amount={leftToPay(order)} step={step} />
      <UnfinishedPayment order={order} isDueUnknown={isUnknown} {...payment} />
    </>
  );
}

/** Its edge pulses: what stands in the card stays readable. */
const CRITICAL =
  "border-t-error after:pointer-events-none after:absolute after:-inset-px after:rounded-lg after:ring-2 after:ring-error after:content-[''] after:animate-pulse motion-reduce:after:animate-none";

/** One live order on the tracking board, with what can be done next. A tap beside its buttons opens it. */
export const OrderCard = memo(function OrderCard(props: OrderCardProps) {
  const {
    order,
    onTap,
    view = "default",
    onRetryCard,
    isRetryingCard,
    integratedCardReady,
    integratedCardLabel,
  } = props;
  const isHeldView = view === "held";
  const isAwaiting = order.status === "AWAITING_PAYMENT";
  // Only an unpaid order changes its looks with the time.
  const { isCritical } = paymentUrgency(
    order.status,
    minutesSince(order.createdAt, useNow("server", ELAPSED_REDRAW_MS, isAwaiting)),
  );
  const number = `#${getDisplayOrderNumber(order)}`;
  // The customer of an outage has another one on the receipt, and the cook on the ticket.
  const formerNumber = firstTicketNumber(order.id);
  // The kitchen was told to leave what a customer got the money back for.
  useStore(takenBackStore, (counts) => counts[order.id]);
  useStore(keptBalancesStore);
  const wanted = withoutTakenBack(order).items.filter((item) => !isPaidPriceLine(item));
  // Its guests may change tables here.
  const tableName = useStore(tableStore, () => tableOfOrder(order).tableName);
  const { said } = tableOfOrder(order);
  const source = orderSourceBadge(order.source, order.kioskName, asText(order.externalDeliveryOrder?.source));
  const [owed = order] = useOwed([order]);
  // At a table everybody eats first: only who should have paid already is marked.
  const shouldHavePaid = isUnpaidKitchenOrder(order) && !takerOf(order).payAt && !isLastCent(owed);
  const isToPay = shouldHavePaid || balanceOf(order) > 0;

  return (
    <article
      className={cn(
        "relative rounded-lg border border-t-4 border-border bg-surface text-main shadow-raised",
        isCritical ? CRITICAL : (EDGES[order.status] ?? "border-t-light"),
      )}
    >
      <button
        type="button"
        aria-label={`${tr("Commande")} ${number}`}
        onClick={() => onTap(order)}
        className="focus-halo absolute inset-0 rounded-lg"
      />
      {/* Taps between the buttons fall through to the card's own. */}
      <div className="pointer-events-none relative flex flex-col gap-2.5 p-3 [&_[role=group]]:pointer-events-auto [&_button]:pointer-events-auto">
        <header className="flex items-center gap-2">
          <span className="font-display text-xl font-bold tabular-nums">{number}</span>
          {formerNumber && <span className="font-semibold">{formerNumber}</span>}
          <span className={cn(ds.badge.base, source.className, "px-2 py-0.5")}>{tr(source.shortLabel)}</span>
          {order.kioskName && <span className="truncate text-xs text-muted">{order.kioskName}</span>}
          <span className="ms-auto">
            <ElapsedBadge createdAt={order.createdAt} status={order.status} />
          </span>
        </header>
        {/* In a narrow column the guests' table is whole, and what stands beside it goes below. */}
        <p className="flex flex-wrap items-center gap-1.5 text-sm text-muted">
          <ServiceIcon {...order} />
          {tr(serviceModeBadge(order.serviceMode, order.paymentMethod).label)}
          {tableName && <span className="truncate font-semibold text-main">{tableLabel(tableName)}</span>}
          {order.customerName && (
            <span className="truncate font-semibold uppercase text-main">{order.customerName}</span>
          )}
          {isToPay && <UnpaidBadge order={order} />}
        </p>
        <Items
          order={order}
          items={isHeldView ? wanted.filter(({ isHeld }) => isHeld) : wanted}
          isHeldView={isHeldView}
        />
        {said && <Note note={said} />}
        {isAwaiting ? (
          <AwaitingFooter
            order={order}
            step={nextStep(props)}
            isCritical={isCritical}
            onOpen={() => onTap(order)}
            onRetryCard={onRetryCard}
            isRetryingCard={isRetryingCard}
            integratedCardReady={integratedCardReady}
            integratedCardLabel={integratedCardLabel}
          />
        ) : (
          <Footer order={order} amount={isToPay ? leftToPay(owed) : order.totalAmount} step={nextStep(props)} />
        )}
      </div>
    </article>
  );
});
