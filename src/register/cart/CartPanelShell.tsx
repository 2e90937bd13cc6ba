import { ShoppingCart } from "lucide-react";
import type { ReactNode } from "react";
import { cn, ds, POSButton } from "@/ui/kit";
import { JumpToTotalButton } from "./JumpToTotalButton";
import { useScrollEnd } from "./useScrollEnd";

export interface CartPanelShellProps {
  title: ReactNode;
  itemCount?: number;
  headerAction?: ReactNode;
  /** A strip under the header. */
  toolbar?: ReactNode;
  isEmpty?: boolean;
  emptyLabel?: string;
  emptyHint?: string;
  /** The lines. */
  items?: ReactNode;
  quickActions?: ReactNode;
  /** The quick actions share the row's width equally. */
  quickActionsGrid?: boolean | "five";
  expandedPanels?: ReactNode;
  banner?: ReactNode;
  note?: ReactNode;
  /** Rows above the total: subtotal, discounts. */
  footerRows?: ReactNode;
  totalLabel?: string;
  totalValue?: string;
  payLabel?: string;
  onPay?: () => void;
  payTone?: "default" | "modification";
  /** What the button means: the next press is kept out for a moment when that has changed (`data-meaning`). */
  payMeaning?: string;
  secondaryAction?: { label: string; onClick: () => void; disabled?: boolean };
  payDisabled?: boolean;
  footerHint?: ReactNode;
  /** The checkout block scrolls with the lines instead of staying under them. */
  footerInFlow?: boolean;
}

/** Made once: every tap on a product draws this frame again. */
const CART_ICON = <ShoppingCart aria-hidden size={20} className="shrink-0 text-muted" />;

/**
 * Five tiles beside each other leave little room for their words. A style that counts them by itself (`:has`) would
 * slow every tap.
 */
export const FIVE_TILES = "gap-0.5 *:px-0 *:text-[0.6875rem] *:tracking-tight";

/** The frame of the cart column. It knows no cart: each screen fills its slots. */
export function CartPanelShell(props: CartPanelShellProps) {
  const {
    title,
    itemCount = 0,
    headerAction,
    toolbar,
    isEmpty,
    emptyLabel,
    emptyHint,
    items,
    footerInFlow = false,
  } = props;
  const { ref, endHidden, scrollToEnd } = useScrollEnd();
  const hasPay = Boolean((props.payLabel && props.onPay) || props.secondaryAction);
  // Messages lie over the last lines, or over the toolbar: the next course of a table stands at the end.
  const toasts = toolbar ? undefined : "cart";

  const lines = isEmpty ? (
    <div className="flex flex-1 flex-col items-center justify-center gap-1 px-6 py-4 text-center">
      {emptyLabel && <p className="font-semibold text-main">{emptyLabel}</p>}
      {emptyHint && <p className="text-sm text-muted">{emptyHint}</p>}
    </div>
  ) : (
    <div className="flex-1">{items}</div>
  );

  return (
    <section className="relative flex h-full min-h-0 w-full shrink-0 flex-col overflow-hidden border-border bg-surface text-main md:w-(--cart-column-width) md:border-s">
      <header className="flex min-h-11.25 shrink-0 items-center gap-2 border-b border-border ps-3 pe-2">
        {CART_ICON}
        <h2 className="min-w-0 truncate font-display text-lg font-bold">{title}</h2>
        {itemCount > 0 && (
          <span className="flex h-6 min-w-6 shrink-0 items-center justify-center rounded-full bg-action px-1.5 text-xs font-bold tabular-nums text-action-foreground">
            {itemCount}
          </span>
        )}
        {headerAction && <div className="ms-auto flex shrink-0 items-center">{headerAction}</div>}
      </header>
      {toolbar && <div className="shrink-0 border-b border-border px-3 py-1">{toolbar}</div>}
      {footerInFlow ? (
        <div
          ref={ref}
          data-toasts={toasts}
          className={cn(
            "isolate flex min-h-0 flex-1 flex-col overflow-y-auto overscroll-contain",
            hasPay && "tall:scroll-pb-30",
          )}
        >
          {lines}
          <CheckoutBlock {...props} />
          {/* A customer who wants to pay does not wait for the cashier to scroll. A keyboard leaves too little height
              for it. */}
          <TotalRow
            {...props}
            onJump={endHidden ? scrollToEnd : undefined}
            className={cn("sticky bottom-0 sideways-free:static", hasPay && "tall:bottom-20")}
          />
          <PayBlock
            {...props}
            className="tall:sticky tall:bottom-0 sideways-free:sticky sideways-free:bottom-0 sideways-free:py-1.5 sideways-free:[&_button]:h-11"
          />
        </div>
      ) : (
        <div data-toasts={toasts} className="flex min-h-0 flex-1 flex-col">
          <div className="isolate flex min-h-0 flex-1 flex-col overflow-y-auto overscroll-contain">{lines}</div>
          <CheckoutBlock {...props} />
          <TotalRow {...props} />
          <PayBlock {...props} />
        </div>
      )}
    </section>
  );
}

function CheckoutBlock(props: CartPanelShellProps) {
  const { quickActions, quickActionsGrid, expandedPanels, banner, note, footerRows } = props;

  return (
    // Contained, it keeps its painting while only the lines change.
    <div className="shrink-0 border-t border-border [contain:layout_paint_style]">
      {quickActions && (
        <div
          className={cn(
            "px-3 pt-2",
            quickActionsGrid ? "grid auto-cols-fr grid-flow-col" : "flex flex-wrap",
            quickActionsGrid === "five" ? FIVE_TILES : "gap-2",
          )}
        >
          {quickActions}
        </div>
      )}
      {expandedPanels}
      {banner}
      {note}
      {footerRows && <div className="flex flex-col gap-2 px-3 pt-3 empty:hidden">{footerRows}</div>}
    </div>
  );
}

interface TotalRowProps extends CartPanelShellProps {
  /** There while something lies below the view. */
  onJump?: (() => void) | undefined;
  className?: string;
}

function TotalRow({ totalLabel = "", totalValue = "", onJump, className }: TotalRowProps) {
  if (!totalLabel && !totalValue) return null;

  return (
    <div
      className={cn(
        "flex h-10 shrink-0 items-center justify-between gap-2 bg-surface px-3 pt-1",
        onJump && "shadow-[0_-1px_var(--color-border)]",
        className,
      )}
    >
      {onJump ? (
        <JumpToTotalButton label={totalLabel} onClick={onJump} />
      ) : (
        <span className="truncate font-semibold text-muted">{totalLabel}</span>
      )}
      <span
        className={cn(
          "shrink-0 font-display font-bold whitespace-nowrap tabular-nums",
          // From a thousand on it would cut its label off.
          totalValue.length > 8 ? "text-2xl" : "text-3xl",
        )}
      >
        {totalValue}
      </span>
    </div>
  );
}

function PayBlock({
  payLabel,
  onPay,
  payTone = "default",
  payMeaning,
  payDisabled,
  secondaryAction,
  footerHint,
  className,
}: CartPanelShellProps & { className?: string }) {
  const hasPay = payLabel && onPay;
  if (!hasPay && !secondaryAction && !footerHint) return null;

  return (
    <div className={cn("flex shrink-0 flex-col gap-2 bg-surface px-3 py-2", className)}>
      {(hasPay || secondaryAction) && (
        <div className="flex gap-2">
          {/* Whoever sends to tables all day does it without scrolling, and it takes no line of the order. */}
          {secondaryAction && (
            <POSButton
              variant="secondary"
              size="xl"
              className="w-22 px-1 text-sm leading-tight sideways-free:text-xs sideways-free:leading-none"
              disabled={secondaryAction.disabled}
              onClick={secondaryAction.onClick}
            >
              {secondaryAction.label}
            </POSButton>
          )}
          {hasPay && (
            <POSButton
              variant={payTone === "modification" ? "warning" : "action"}
              size="xl"
              className="min-w-0 flex-1 px-2"
              disabled={payDisabled}
              data-meaning={payMeaning}
              onClick={onPay}
            >
              {payLabel}
            </POSButton>
          )}
        </div>
      )}
      {footerHint && <div className={cn(ds.text.pageSubtitle, "text-center")}>{footerHint}</div>}
    </div>
  );
}
