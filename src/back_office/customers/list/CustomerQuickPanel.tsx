import { Mail, MapPin, Phone, UsersRound } from "lucide-react";
import { type ReactNode, useEffect, useEffectEvent } from "react";
import { useCustomerApiClient } from "@/customers/client/customerApiClient";
import { listCustomerOrders } from "@/customers/customerService";
import { formatCustomerAmount } from "@/customers/format";
import { customerTranslate } from "@/customers/i18n";
import { lookupLoyaltyAccount, type LoyaltyAccount } from "@/customers/loyaltyService";
import type { Customer } from "@/customers/records";
import { keyedText } from "@/i18n/keyed";
import { DialogBody, DialogFrame } from "@/ui/dialogs";
import { CloseButton, cn, ds, Panel, POSButton } from "@/ui/kit";
import { useFloatingPlace } from "@/ui/page/floatingPlace";
import { loadFailureText } from "@/ui/page/loadFailureText";
import { useLoaded } from "@/ui/page/useLoaded";
import { ProgressBar } from "../../shared/ProgressBar";
import { customerDay, customerShortDay } from "../dates";
import { OrderStateBadge } from "../record/OrderStateBadge";
import { cashbackProgress } from "./cashback";
import { CustomerAvatar } from "./CustomerRow";

interface CustomerQuickPanelProps {
  customer: Customer;
  restaurantId?: string | undefined;
  onClose: () => void;
  onOpenFullRecord: () => void;
  /** Beside the list rather than over it. */
  inline?: boolean;
}

/** A customer at a glance. */
export function CustomerQuickPanel(props: CustomerQuickPanelProps) {
  const { inline = false, onClose, customer } = props;
  const label = customerTranslate("Fiche de {{p0}}", { p0: customer.name });
  const closeOnEscape = useEffectEvent(({ key }: KeyboardEvent) => {
    // A dialog over the panel closes first.
    if (key === "Escape" && document.querySelectorAll('[role="dialog"], [role="alertdialog"]').length === 0) onClose();
  });

  useEffect(() => {
    if (!inline) return;
    const listener = (event: KeyboardEvent) => closeOnEscape(event);
    window.addEventListener("keydown", listener);
    return () => window.removeEventListener("keydown", listener);
  }, [inline]);
  return inline ? <Column {...props} label={label} /> : <Overlay {...props} label={label} />;
}

const WIDTH = "440px";

function Column({ label, ...props }: CustomerQuickPanelProps & { label: string }) {
  useFloatingPlace({ end: WIDTH });

  return (
    <aside
      aria-label={label}
      style={{ width: WIDTH }}
      className="flex shrink-0 flex-col overflow-y-auto border-s border-border bg-background p-4"
    >
      <Content {...props} />
    </aside>
  );
}

const Overlay = ({ label, ...props }: CustomerQuickPanelProps & { label: string }) => (
  <DialogFrame label={label} side="end" maxWidth="max-w-104" onDismiss={props.onClose} className="bg-background">
    <DialogBody className="flex flex-col p-4">
      <Content {...props} />
    </DialogBody>
  </DialogFrame>
);

const Tile = ({ label, value }: { label: string; value: string | number }) => (
  <Panel padding="sm" className="min-w-0 text-center">
    <p className="text-xs text-muted">{label}</p>
    <p className="truncate font-display font-bold tabular-nums">{value}</p>
  </Panel>
);

const Info = ({ icon, children }: { icon: ReactNode; children: ReactNode }) => (
  <li className="flex items-center gap-3">
    <span aria-hidden className="shrink-0 text-muted">
      {icon}
    </span>
    <span className="min-w-0 wrap-anywhere">{children}</span>
  </li>
);

function Content({ customer, restaurantId, onClose, onOpenFullRecord }: CustomerQuickPanelProps) {
  const client = useCustomerApiClient();
  const { id, name, phone, email, postalCode, city, customerGroup, orderCount, totalSpent, createdAt } = customer;
  const orders = useLoaded(`orders ${id}`, async () => (await listCustomerOrders(client, id, 1, 3)).orders);
  const account = useLoaded(`loyalty ${restaurantId} ${phone}`, async () =>
    restaurantId && phone ? lookupLoyaltyAccount(client, restaurantId, phone) : null,
  );
  const town = [postalCode, city].filter(Boolean).join(" ");

  const lastOrders = () => {
    if (orders.value === undefined)
      return (
        <p className="mt-2 text-sm text-muted">
          {orders.error ? loadFailureText(orders.error) : customerTranslate("Chargement…")}
        </p>
      );
    if (orders.value.length === 0)
      return <p className="mt-2 text-sm text-muted">{customerTranslate("Aucune commande pour le moment.")}</p>;

    return (
      <ul className="mt-1 divide-y divide-border text-sm tabular-nums">
        {orders.value.map((order) => (
          <li key={order.id} className="flex items-center gap-3 py-2">
            <strong>#{order.displayOrderNumber ?? order.orderNumber}</strong>
            <span className="flex-1 text-muted">{customerShortDay(order.createdAt)}</span>
            <OrderStateBadge order={order} />
            <span>{formatCustomerAmount(order.total)}</span>
          </li>
        ))}
      </ul>
    );
  };

  return (
    <div className="flex flex-1 flex-col gap-4">
      <div className="flex items-center gap-3">
        <CustomerAvatar name={name} className="size-14 text-2xl" />
        <div className="min-w-0 flex-1">
          <h2 className={cn(ds.text.dialogTitle, "wrap-break-word")}>{name}</h2>
          <p className="text-sm text-muted">
            {customerTranslate("Client depuis {{p0}}", { p0: customerDay(createdAt) })}
          </p>
        </div>
        <CloseButton onClick={onClose} className="self-start" />
      </div>
      <div className="grid grid-cols-3 gap-2">
        <Tile label={customerTranslate("Cmds")} value={orderCount} />
        <Tile label={customerTranslate("Dépensé")} value={formatCustomerAmount(totalSpent)} />
        <Tile
          label={keyedText("customers.averageBasket")}
          value={formatCustomerAmount(orderCount > 0 ? totalSpent / orderCount : 0)}
        />
      </div>
      {account.value?.id && <QuickLoyaltyCard account={account.value} />}
      {Boolean(account.error) && (
        <p className="text-sm text-muted">{customerTranslate("La fidélité n'a pas pu être lue.")}</p>
      )}
      <ul className="flex flex-col gap-2 text-sm">
        {phone && (
          <Info icon={<Phone size={16} />}>
            <span dir="ltr">{phone}</span>
          </Info>
        )}
        <Info icon={<Mail size={16} />}>{email || customerTranslate("Pas d’email")}</Info>
        {town && <Info icon={<MapPin size={16} />}>{town}</Info>}
        <Info icon={<UsersRound size={16} />}>{customerGroup?.name ?? customerTranslate("Aucun groupe")}</Info>
      </ul>
      <section>
        <h3 className={ds.text.sectionTitle}>{customerTranslate("Dernières commandes")}</h3>
        {lastOrders()}
      </section>
      <POSButton variant="action" onClick={onOpenFullRecord} className="mt-auto w-full shrink-0">
        {customerTranslate("Voir la fiche complète")}
      </POSButton>
    </div>
  );
}

function QuickLoyaltyCard({ account }: { account: LoyaltyAccount }) {
  const cashback = cashbackProgress(account);
  const title = cashback ? customerTranslate("Cagnotte fidélité") : customerTranslate("Fidélité");
  const percent = Math.round((cashback?.fraction ?? 0) * 100);

  return (
    <Panel className="flex flex-col gap-2">
      <div className="flex items-baseline justify-between gap-3">
        <h3 className={ds.text.sectionTitle}>{title}</h3>
        <strong className="font-display text-xl tabular-nums">
          {cashback ? formatCustomerAmount(cashback.balance) : account.points}
        </strong>
      </div>
      {cashback ? (
        <>
          <ProgressBar label={title} value={percent} max={100} />
          {cashback.spendToNext !== null && (
            <p className="text-sm text-muted">
              {customerTranslate("Encore {{p0}} avant le prochain euro offert", {
                p0: formatCustomerAmount(cashback.spendToNext),
              })}
            </p>
          )}
        </>
      ) : (
        <p className="text-sm text-muted">
          {account.mode === "STAMPS" ? customerTranslate("tampons") : customerTranslate("points")} ·{" "}
          {customerTranslate("{{p0}} gagnés au total", { p0: account.totalEarned })}
        </p>
      )}
    </Panel>
  );
}
