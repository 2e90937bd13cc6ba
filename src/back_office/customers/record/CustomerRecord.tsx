import { ArrowLeft } from "lucide-react";
import { useNavigate, useParams, useSearchParams } from "react-router";
import { failedAnswer } from "@/core/http/failures";
import { useCustomerApiClient } from "@/customers/client/customerApiClient";
import { getCustomer, listCustomerOrders } from "@/customers/customerService";
import { customerTranslate } from "@/customers/i18n";
import type { Customer } from "@/customers/records";
import { acquisitionSourceLabel } from "@/customers/vocabulary";
import { cn, ds, ErrorRetry, ModuleTabs, Panel, POSButton } from "@/ui/kit";
import { loadFailureText } from "@/ui/page/loadFailureText";
import { useLoaded } from "@/ui/page/useLoaded";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { guardedNavigate } from "@/ui/unsaved";
import { customerDay } from "../dates";
import { ConsentMark } from "../list/ConsentMark";
import { LoyaltyTab } from "./LoyaltyTab";
import { OrdersTab } from "./OrdersTab";
import { OverviewTab } from "./OverviewTab";
import { PrivacyTab } from "./PrivacyTab";
import { renewSales } from "./renewSales";
import { ReservationsTab } from "./ReservationsTab";

const ORDERS_SHOWN = 50;

export const CUSTOMER_RECORD_TABS = [
  { id: "overview", label: () => customerTranslate("Vue d'ensemble") },
  { id: "orders", label: () => customerTranslate("Commandes") },
  { id: "loyalty", label: () => customerTranslate("Fidelite") },
  { id: "reservations", label: () => customerTranslate("Reservations") },
  { id: "rgpd", label: () => customerTranslate("RGPD") },
] as const;

export interface CustomerRecordProps {
  restaurantId: string;
  backPath: string;
  canManageCustomerPrivacy: boolean;
  loyaltyFeatureEnabled: boolean;
  reservationsFeatureEnabled: boolean;
  canAdjustLoyalty?: boolean;
}

/** Everything that is known of one customer. */
export function CustomerRecord({
  restaurantId,
  backPath,
  canManageCustomerPrivacy,
  loyaltyFeatureEnabled,
  reservationsFeatureEnabled,
  canAdjustLoyalty = false,
}: CustomerRecordProps) {
  const { id = "" } = useParams();
  const [query, setQuery] = useSearchParams();
  const navigate = useNavigate();
  const client = useCustomerApiClient();
  const customer = useLoaded(`customer ${id}`, () => getCustomer(client, id));
  const orders = useLoaded(`orders ${id}`, async () => (await listCustomerOrders(client, id, 1, ORDERS_SHOWN)).orders);
  const back = () => guardedNavigate(() => void navigate(backPath));

  if (!customer.value) {
    const isUnknown = failedAnswer(customer.error).status === 404;

    const reason = () => {
      if (isUnknown) {
        return (
          <Panel className="flex flex-col items-center gap-4 text-center">
            <p className="font-semibold">{customerTranslate("Client introuvable.")}</p>
            <POSButton variant="secondary" onClick={back}>
              {customerTranslate("Retour aux clients")}
            </POSButton>
          </Panel>
        );
      }

      if (customer.error) {
        return (
          // Without a network nobody knows whether there is such a customer.
          <ErrorRetry
            message={loadFailureText(customer.error, customerTranslate("La fiche n'a pas pu être lue."))}
            onRetry={customer.reload}
            isRetrying={customer.isLoading}
          />
        );
      }

      return <PlaceholderRows count={3} />;
    };

    return <div className="mx-auto w-full max-w-3xl p-4 md:p-6">{reason()}</div>;
  }

  const record = customer.value;

  const isOffered = ({ id }: (typeof CUSTOMER_RECORD_TABS)[number]) => {
    if (id === "loyalty") return loyaltyFeatureEnabled;
    return id !== "reservations" || reservationsFeatureEnabled;
  };

  const tabs = CUSTOMER_RECORD_TABS.filter(isOffered).map((tab) => ({ id: tab.id, label: tab.label() }));
  const active = tabs.find((tab) => tab.id === query.get("tab"))?.id ?? "overview";
  const show = (tab: string) => setQuery((current) => ({ ...Object.fromEntries(current), tab }), { replace: true });

  const changed = (saved: Customer) => {
    customer.change(() => saved);
    renewSales(saved);
  };

  return (
    <div className="flex h-full flex-col bg-background text-main">
      <header className="shrink-0 border-b border-border bg-surface px-4 pt-3 md:px-6">
        <RecordHead customer={record} onBack={back} />
        <ModuleTabs aria-label={record.name} tabs={tabs} active={active} onChange={show} className="mt-1" />
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <div key={id} className="mx-auto max-w-5xl p-4 md:p-6">
          {active === "overview" && (
            <OverviewTab customer={record} orders={orders} onChanged={changed} onShowOrders={() => show("orders")} />
          )}
          {active === "orders" && <OrdersTab orders={orders} />}
          {active === "loyalty" && (
            <LoyaltyTab customer={record} restaurantId={restaurantId} canAdjust={canAdjustLoyalty} />
          )}
          {active === "reservations" && <ReservationsTab customerId={id} />}
          {active === "rgpd" && (
            <PrivacyTab
              customer={record}
              canManagePrivacy={canManageCustomerPrivacy}
              onChanged={changed}
              onAnonymized={() => void navigate(backPath)}
            />
          )}
        </div>
      </div>
    </div>
  );
}

function RecordHead({
  customer: { name, consentGiven, acquisitionSource, anonymizedAt, createdAt },
  onBack,
}: {
  customer: Customer;
  onBack: () => void;
}) {
  const back = customerTranslate("Retour aux clients");
  const source = acquisitionSourceLabel(acquisitionSource);

  return (
    <div className="flex items-center gap-3">
      <button type="button" aria-label={back} title={back} onClick={onBack} className={ds.iconButton}>
        <ArrowLeft aria-hidden size={20} className="rtl:-scale-x-100" />
      </button>
      <div className="min-w-0">
        <div className="flex flex-wrap items-center gap-2">
          <h1 className={cn(ds.text.pageTitle, "max-w-full truncate")}>{name}</h1>
          <ConsentMark isGiven={consentGiven} />
          {source && <span className={cn(ds.badge.base, ds.badge.neutral)}>{source}</span>}
          {anonymizedAt && <span className={cn(ds.badge.base, ds.badge.error)}>{customerTranslate("Anonymise")}</span>}
        </div>
        <p className="text-sm text-muted">
          {customerTranslate("Client depuis {{p0}}", { p0: customerDay(createdAt) })}
        </p>
      </div>
    </div>
  );
}
