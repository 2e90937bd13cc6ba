import { useDroppable } from "@dnd-kit/core";
import { Fragment, memo, type ReactNode } from "react";
import type { Order } from "@/core/orders/order";
import { tr } from "@/i18n";
import { cn, EmptyState } from "@/ui/kit";
import { NearScreen } from "@/ui/page/NearScreen";
import { useGaps } from "@/ui/page/useGaps";
import { boardColumnDroppableId, type ColumnKey } from "./boardColumns";
import type { OrderCardProps } from "./OrderCard";
import { SortableOrderCard } from "./SortableOrderCard";
import type { QuickCard } from "./UnfinishedPayment";

export interface OrderColumnProps extends Pick<
  QuickCard,
  "integratedCardReady" | "integratedCardLabel" | "onRetryCard"
> {
  column: ColumnKey;
  title: string;
  /** The colour of its dot. */
  dot: string;
  orders: readonly Order[];
  isLoading: boolean;
  onTap: (order: Order) => void;
  retryingId?: string | undefined;
  /** Stands where the dragged card would: before this order, or at the end. */
  dropPreview?: ReactNode;
  overOrderId?: string | undefined;
  /** On the right of the title. */
  action?: ReactNode;
}

/** About that of a card with two dishes. */
const CARD_PX = 190;

const hasHeld = ({ items }: Order) => items.some(({ isHeld }) => isHeld);
const hasSent = ({ items }: Order) => items.some(({ isHeld }) => !isHeld);

/** What a card of this column can do. */
function cardActions(
  column: ColumnKey,
  order: Order,
): Pick<OrderCardProps, "view" | "showSendToKitchenAction" | "showKitchenProgressActions"> {
  if (column === "toPrepare")
    return {
      showSendToKitchenAction: true,
      view: hasHeld(order) && !(order.status === "PAID" && hasSent(order)) ? "held" : "default",
    };
  return { showKitchenProgressActions: column !== "awaitingPayment" };
}

/** The orders of one stage. */
export const OrderColumn = memo(function OrderColumn({
  column,
  title,
  dot,
  orders,
  isLoading,
  onTap,
  retryingId,
  dropPreview,
  overOrderId,
  action,
  ...card
}: OrderColumnProps) {
  const { setNodeRef, node } = useDroppable({ id: boardColumnDroppableId(column) });
  const isAwaiting = column === "awaitingPayment";
  const drawn = useGaps(orders, node);
  const isAtEnd = dropPreview && !orders.some(({ id }) => id === overOrderId);

  // Nobody looks for payments that there are none of.
  if (isAwaiting && drawn.length === 0) return null;

  return (
    <section
      ref={setNodeRef}
      aria-label={title}
      style={isAwaiting && orders.length === 0 ? { visibility: "hidden" } : undefined}
      className={cn(
        "flex h-full shrink-0 snap-start flex-col rounded-lg bg-surface-2 contain-strict",
        // On a tablet of 768 px the last of four would begin where the screen ends, and nobody would look for it.
        isAwaiting
          ? "w-[min(17rem,80vw)]"
          : "w-[min(20rem,85vw)] md:w-auto md:min-w-56 md:flex-1 md:max-[50rem]:min-w-52",
      )}
    >
      <header className="flex min-h-14 shrink-0 items-center gap-2 py-1 ps-4 pe-2">
        <span aria-hidden className={cn("size-2.5 shrink-0 rounded-full", dot)} />
        <h2 className="min-w-0 truncate font-display font-bold">{title}</h2>
        <span className="rounded-full bg-surface px-2.5 py-0.5 text-sm font-semibold text-muted tabular-nums">
          {orders.length}
        </span>
        <span className="ms-auto">{action}</span>
      </header>
      <div className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto overscroll-y-contain px-3 pb-3">
        {isLoading ? (
          [1, 2].map((each) => (
            <div key={each} aria-hidden className="h-40 shrink-0 animate-pulse rounded-lg bg-surface" />
          ))
        ) : (
          <>
            {drawn.map((order) => (
              <Fragment key={order.id}>
                {dropPreview && order.id === overOrderId && dropPreview}
                {/* Only cards near the screen are made: all that can be dragged are drawn again whenever one is added,
                    and there may be hundreds. */}
                <NearScreen height={CARD_PX}>
                  <SortableOrderCard
                    column={column}
                    order={order}
                    onTap={onTap}
                    isRetryingCard={retryingId === order.id}
                    {...cardActions(column, order)}
                    {...card}
                  />
                </NearScreen>
              </Fragment>
            ))}
            {isAtEnd && dropPreview}
            {drawn.length === 0 && !dropPreview && (
              <EmptyState compact title={tr("Aucune commande")} className="flex-1" />
            )}
          </>
        )}
      </div>
    </section>
  );
});
