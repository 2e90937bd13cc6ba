import { Heart, Mail, MapPin, Pencil, Phone, StickyNote } from "lucide-react";
import { type ReactNode, useState } from "react";
import { allergenLabel } from "@/core/menu/allergens";
import { formatCustomerAmount } from "@/customers/format";
import { customerTranslate } from "@/customers/i18n";
import type { Customer, CustomerOrder } from "@/customers/records";
import { useNow } from "@/ui/date/useNow";
import { cn, ds, ErrorRetry, Panel } from "@/ui/kit";
import { loadFailureText } from "@/ui/page/loadFailureText";
import type { Loaded } from "@/ui/page/useLoaded";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { kpiGrid, SalesKpiCard } from "@/ui/tables/SalesKpiCard";
import { customerDay, customerShortDay } from "../dates";
import { CustomerGroupSelect } from "../groups/CustomerGroupSelect";
import { CustomerEditForm } from "./CustomerEditForm";
import { OrderStateBadge } from "./OrderStateBadge";
import { computeCustomerOrderStats, lastVisitText } from "./orderStats";

const LAST_ORDERS = 5;

interface OverviewTabProps {
  customer: Customer;
  orders: Loaded<CustomerOrder[]>;
  onChanged: (customer: Customer) => void;
  onShowOrders: () => void;
}

export function OverviewTab({ customer, orders, onChanged, onShowOrders }: OverviewTabProps) {
  const [isEditing, setEditing] = useState(false);
  const now = useNow("server", 60_000).getTime();
  const stats = orders.value && computeCustomerOrderStats(orders.value, now);

  return (
    <div className="flex flex-col gap-4">
      <div className={kpiGrid}>
        <SalesKpiCard label={customerTranslate("Total depense")} value={formatCustomerAmount(customer.totalSpent)} />
        <SalesKpiCard label={customerTranslate("Commandes")} value={customer.orderCount} />
        <SalesKpiCard
          label={customerTranslate("Panier moyen")}
          value={stats ? formatCustomerAmount(stats.averageBasket) : "—"}
        />
        <SalesKpiCard
          label={customerTranslate("Derniere visite")}
          value={stats ? lastVisitText(stats.daysSinceLastOrder) : "—"}
        />
      </div>
      {isEditing ? (
        <CustomerEditForm
          customer={customer}
          onCancel={() => setEditing(false)}
          onSaved={(saved) => {
            onChanged(saved);
            setEditing(false);
          }}
        />
      ) : (
        <div className="grid grid-cols-1 items-start gap-4 lg:grid-cols-2">
          <ContactCard customer={customer} onEdit={() => setEditing(true)} onChanged={onChanged} />
          <div className="flex flex-col gap-4">
            {stats?.favoriteProduct && (
              <Panel as="section" className="flex items-center gap-3">
                <Heart aria-hidden size={20} className="shrink-0 text-action-text" />
                <div>
                  <h2 className="text-sm text-muted">{customerTranslate("Produit favori")}</h2>
                  <p className="font-semibold">{stats.favoriteProduct}</p>
                </div>
              </Panel>
            )}
            <LastOrders orders={orders} onShowOrders={onShowOrders} />
          </div>
        </div>
      )}
    </div>
  );
}

const Info = ({ icon, children }: { icon: ReactNode; children: ReactNode }) => (
  <div className="flex gap-3">
    <span aria-hidden className="mt-0.5 shrink-0 text-muted">
      {icon}
    </span>
    <div className="min-w-0 whitespace-pre-line wrap-anywhere">{children}</div>
  </div>
);

function ContactCard({
  customer,
  onEdit,
  onChanged,
}: {
  customer: Customer;
  onEdit: () => void;
  onChanged: (customer: Customer) => void;
}) {
  const { phone, email, addressLine1, addressLine2, postalCode, city, notes, allergens, createdAt, anonymizedAt } =
    customer;
  const edit = customerTranslate("Modifier");
  const street = [addressLine1, addressLine2].filter(Boolean).join(", ");
  const town = [postalCode, city].filter(Boolean).join(" ");

  return (
    <Panel as="section" className="flex flex-col gap-3">
      <div className="flex items-center justify-between">
        <h2 className={ds.text.sectionTitle}>{customerTranslate("Contact")}</h2>
        {!anonymizedAt && (
          <button type="button" aria-label={edit} title={edit} onClick={onEdit} className={ds.iconButton}>
            <Pencil aria-hidden size={18} />
          </button>
        )}
      </div>
      {phone && (
        <Info icon={<Phone size={18} />}>
          <span dir="ltr">{phone}</span>
        </Info>
      )}
      {email && <Info icon={<Mail size={18} />}>{email}</Info>}
      {(street || town) && <Info icon={<MapPin size={18} />}>{[street, town].filter(Boolean).join("\n")}</Info>}
      {notes && <Info icon={<StickyNote size={18} />}>{notes}</Info>}
      {allergens?.length > 0 && (
        <ul aria-label={customerTranslate("Allergènes (UE 1169/2011)")} className="flex flex-wrap gap-2">
          {allergens.map((id) => (
            <li key={id} className={cn(ds.badge.base, ds.badge.warning)}>
              {allergenLabel(id)}
            </li>
          ))}
        </ul>
      )}
      {!anonymizedAt && <CustomerGroupSelect customer={customer} onUpdated={onChanged} />}
      <p className="text-sm text-muted">{customerTranslate("Client depuis {{p0}}", { p0: customerDay(createdAt) })}</p>
    </Panel>
  );
}

function LastOrders({ orders, onShowOrders }: { orders: Loaded<CustomerOrder[]>; onShowOrders: () => void }) {
  const list = () => {
    if (orders.value === undefined)
      return orders.error ? (
        <ErrorRetry message={loadFailureText(orders.error)} onRetry={orders.reload} />
      ) : (
        <PlaceholderRows count={3} />
      );
    if (orders.value.length === 0) return <p className="text-sm text-muted">{customerTranslate("Aucune commande.")}</p>;

    return (
      <>
        <ul className="divide-y divide-border tabular-nums">
          {orders.value.slice(0, LAST_ORDERS).map((order) => (
            <li key={order.id} className="flex items-center gap-3 py-2">
              <span className="flex-1 text-muted">{customerShortDay(order.createdAt)}</span>
              <OrderStateBadge order={order} />
              <strong>{formatCustomerAmount(order.total)}</strong>
            </li>
          ))}
        </ul>
        <button
          type="button"
          onClick={onShowOrders}
          className="focus-halo min-h-11 self-start rounded-md text-sm font-semibold text-action-text"
        >
          {customerTranslate("Voir tout l'historique")}
        </button>
      </>
    );
  };

  return (
    <Panel as="section" className="flex flex-col gap-2">
      <h2 className={ds.text.sectionTitle}>{customerTranslate("Dernieres commandes")}</h2>
      {list()}
    </Panel>
  );
}
