/*
 * Looks up past orders by a free search term and lists them under a short summary. The typed text
 * and the submitted term are separate states: submitting the form copies the trimmed text into the
 * term, and the loader fetches for that term. Until a first term is submitted, a prompt stands in
 * place of the list. Results flagged as last seen get a notice above the list and their own
 * wording when empty.
 */
import { Search } from "lucide-react";
import { useState } from "react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { getOrderStatusMeta } from "@/core/business/orderStatus";
import type { Order } from "@/core/orders/order";
import { fetchOrders } from "@/core/orders/service/orderService";
import { dateLocale, formatAmount, tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, EmptyState, POSButton } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import { useLoaded } from "@/ui/page/useLoaded";
import { LastSeenOrders } from "../../LastSeenOrders";
import { dishCount } from "../orderMoney";
import { articleCountText } from "../orderTexts";

/**
 * Summary counts and adds up the loaded orders, so its figures cover at most what this limit lets
 * through.
 */
const SHOWN_ORDERS = 50;

/**
 * Name and phone are each taken from the first order that has one, so they may come from two
 * different orders. With neither, as with an empty list, nothing is shown, the total included.
 * Orders of 12.50 and 20.00 give 32.50 and a plural count of 2.
 */
function Summary({ orders }: { orders: readonly Order[] }) {
  const name = orders.find(({ customerName }) => customerName)?.customerName;
  const phone = orders.find(({ customerPhone }) => customerPhone)?.customerPhone;
  if (!name && !phone) return null;

  return (
    <div className="mb-3 flex flex-wrap items-center justify-between gap-x-4 gap-y-1 rounded-md bg-surface-2 p-3">
      <p className="min-w-0">
        <span className="block truncate font-semibold">{name}</span>
        <span className="block text-sm text-muted tabular-nums">{phone}</span>
      </p>
      <p className="text-end">
        <span className="block font-display text-lg font-bold tabular-nums">
          {formatAmount(orders.reduce((sum, { totalAmount }) => sum + totalAmount, 0))}
        </span>
        <span className="block text-sm text-muted">
          {tr("{{p0}} commande{{p1}}", { p0: orders.length, p1: orders.length > 1 ? "s" : "" })}
        </span>
      </p>
    </div>
  );
}

/**
 * Takes the order's own fields as props, which is why the caller spreads it. A status without a
 * known style gets the neutral badge.
 */
const Row = (order: Order) => (
  <li className="flex items-center gap-3 py-2.5">
    <p className="min-w-0 flex-1">
      <span className="flex items-center gap-2 font-semibold">
        #{getDisplayOrderNumber(order)}
        <span
          className={cn(ds.badge.base, getOrderStatusMeta(order.status)?.className ?? ds.badge.neutral, "px-2 py-0.5")}
        >
          {order.status}
        </span>
      </span>
      <span className="block text-sm text-muted">
        {new Date(order.createdAt).toLocaleDateString(dateLocale())} — {articleCountText(dishCount(order))}
      </span>
    </p>
    <span className="font-semibold tabular-nums">{formatAmount(order.totalAmount)}</span>
  </li>
);

/** The orders of a customer, found by phone, name or e-mail. */
export function CustomerOrdersDialog({ initialSearch, onClose }: { initialSearch: string; onClose: () => void }) {
  // The initial search merely fills the field; nothing is fetched until the form is submitted.
  const [text, setText] = useState(initialSearch);
  const [searched, setSearched] = useState("");
  // An empty term resolves to undefined without a request.
  const page = useLoaded(searched, async () => (searched ? await fetchOrders(1, SHOWN_ORDERS, searched) : undefined));
  // LoadedList gets the bare orders with the same loading state; page is kept because isLastSeen
  // sits beside the orders.
  const found = { ...page, value: page.value?.orders };
  // Without the check on the term, loading the empty one could already mark the button as busy.
  const isSearching = searched !== "" && found.isLoading;

  const search = () => {
    const wanted = text.trim();
    // Setting the state to the value it already has would trigger no new load, so repeating a
    // search reloads explicitly. After "0611", submitting " 0611 " trims to the same term and
    // reloads, whereas "0612" replaces it. Blank text leaves the current results alone.
    if (wanted && wanted === searched) found.reload();
    else if (wanted) setSearched(wanted);
  };

  const placeholder = tr("Telephone, nom ou email...");

  return (
    <ModalShell title={tr("Historique client")} onClose={onClose}>
      <form
        className="mb-4 flex gap-2"
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and reload the page, losing the
          // dialog.
          event.preventDefault();
          search();
        }}
      >
        <input
          type="text"
          autoFocus
          value={text}
          onChange={(event) => setText(event.target.value)}
          placeholder={placeholder}
          aria-label={placeholder}
          autoComplete="off"
          enterKeyHint="search"
          className={cn(ds.form.input, "min-w-0 flex-1")}
        />
        <POSButton type="submit" variant="action" size="sm" disabled={!text.trim() || isSearching} className="px-4">
          {isSearching ? "..." : tr("Chercher")}
        </POSButton>
      </form>
      {searched === "" ? (
        <EmptyState icon={<Search size={32} />} title={tr("Recherchez par telephone, nom ou email")} />
      ) : (
        <>
          {page.value?.isLastSeen && <LastSeenOrders isLoading={page.isLoading} onRetry={page.reload} />}
          <LoadedList
            of={found}
            empty={
              <EmptyState
                title={
                  page.value?.isLastSeen ? tr("Aucune parmi les dernières commandes vues ici") : tr("Aucun resultat")
                }
              />
            }
          >
            {(orders) => (
              <>
                <Summary orders={orders} />
                <ul className="divide-y divide-border">
                  {orders.map((order) => (
                    <Row key={order.id} {...order} />
                  ))}
                </ul>
              </>
            )}
          </LoadedList>
        </>
      )}
    </ModalShell>
  );
}
