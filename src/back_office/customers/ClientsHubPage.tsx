/*
 * Shows the customer hub as up to three tabs, customers, groups and loyalty, of which the user's
 * rights decide the last two. The open tab is read from the `tab` query parameter, so the address
 * and the screen agree, while the choice inside loyalty is plain state of the page. Rights are
 * applied first to the loyalty views, then to the tabs, since the loyalty tab depends on how many
 * views are left.
 */
import { Gift, UserRound, UsersRound } from "lucide-react";
import { useState } from "react";
import { useNavigate, useSearchParams } from "react-router";
import { useStore } from "zustand";
import { usePermissions } from "@/core/permissions/usePermissions";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { ModuleHeader, PageBody, SegmentButton, SegmentedControl } from "@/ui/kit";
import { guardedNavigate } from "@/ui/unsaved";
import { CampaignList } from "./campaigns/CampaignList";
import { CustomersScope } from "./CustomersScope";
import { CustomerGroupsSection } from "./groups/CustomerGroupsSection";
import { CustomersList } from "./list/CustomersList";
import { LoyaltySettingsSection } from "./program/LoyaltySettingsSection";

/**
 * A function, so that the labels are translated at each render and not once when the module loads.
 */
const hubTabs = () =>
  [
    { id: "customers", label: tr("Clients"), icon: <UserRound aria-hidden size={18} /> },
    { id: "groups", label: tr("Groupes"), icon: <UsersRound aria-hidden size={18} /> },
    { id: "loyalty", label: tr("Fidélité"), icon: <Gift aria-hidden size={18} /> },
  ] as const;

/**
 * `right` is the permission a view needs. The ids also form the `LoyaltyView` type, so a view
 * added here widens that type too.
 */
const loyaltyViews = () =>
  [
    { id: "program", label: tr("Programme"), right: "manage_loyalty" },
    { id: "campaigns", label: tr("Campagnes"), right: "marketing_campaigns" },
  ] as const;

type LoyaltyView = ReturnType<typeof loyaltyViews>[number]["id"];

/** Who comes back, and what makes them do so. */
export function ClientsHubPage() {
  const [query, setQuery] = useSearchParams();
  // Held by the page because `LoyaltyTab` is unmounted when another tab opens; the choice is still
  // there on return. It may name a view the user has no right to, so it is checked against `views`
  // before use.
  const [loyaltyView, setLoyaltyView] = useState<LoyaltyView>("program");
  const { can } = usePermissions();
  const views = loyaltyViews().filter(({ right }) => can(right));
  // Loyalty needs at least one permitted view. With only `marketing_campaigns`, `views` holds just
  // campaigns: the tab is shown, and as the initial "program" is not in `views`, the campaigns
  // view opens instead.
  const tabs = hubTabs().filter(({ id }) =>
    id === "groups" ? can("manage_customer_groups") : id !== "loyalty" || views.length > 0,
  );
  // A missing, unknown or forbidden `tab` falls back to customers, which is never filtered out.
  // Typing `?tab=groups` without the right therefore opens the customer list.
  const active = tabs.find(({ id }) => id === query.get("tab"))?.id ?? "customers";

  return (
    <div className="flex h-full flex-col bg-background text-main">
      <ModuleHeader
        title={tr("Clients")}
        settings="fidelite"
        tabs={tabs}
        active={active}
        onChange={(tab) => setQuery({ tab }, { replace: true })}
      />
      {active === "customers" && <CustomersTab initialSearch={query.get("search") ?? ""} />}
      {active === "groups" && (
        <PageBody className="*:max-w-6xl">
          <CustomerGroupsSection />
        </PageBody>
      )}
      {active === "loyalty" && (
        <PageBody className="*:max-w-6xl">
          <LoyaltyTab
            views={views}
            view={views.some(({ id }) => id === loyaltyView) ? loyaltyView : (views[0]?.id ?? "program")}
            onChange={setLoyaltyView}
          />
        </PageBody>
      )}
    </div>
  );
}

function CustomersTab({ initialSearch }: { initialSearch: string }) {
  // Opening a customer or the statistics leaves the hub by a route change. The statistics callback
  // is left out altogether without `access_stats`, rather than passed as undefined.
  const navigate = useNavigate();
  const { can } = usePermissions();
  const restaurantId = useStore(authStore, (state) => state.user?.restaurantId);

  return (
    <div className="min-h-0 flex-1">
      <CustomersScope>
        <CustomersList
          inlinePanel
          initialSearch={initialSearch}
          restaurantId={restaurantId}
          canManageCustomerPrivacy={can("manage_customer_privacy")}
          onOpenCustomer={(id) => void navigate(`/customers/${encodeURIComponent(id)}`)}
          {...(can("access_stats") ? { onOpenStats: () => void navigate("/stats?tab=customers") } : {})}
        />
      </CustomersScope>
    </div>
  );
}

/**
 * Draws only the views it is given and holds no choice itself. Changing view goes through
 * `guardedNavigate`, as the view being left is unmounted and its unsaved input would go with it; a
 * click on the view already open does nothing.
 */
function LoyaltyTab({
  views,
  view,
  onChange,
}: {
  views: ReadonlyArray<{ id: LoyaltyView; label: string }>;
  view: LoyaltyView;
  onChange: (view: LoyaltyView) => void;
}) {
  return (
    <div className="flex flex-col gap-4">
      <SegmentedControl role="group" aria-label={tr("Fidélité")} className="self-start">
        {views.map(({ id, label }) => (
          <SegmentButton
            key={id}
            active={id === view}
            onClick={() => id !== view && guardedNavigate(() => onChange(id))}
            className="h-10 px-4 text-sm"
          >
            {label}
          </SegmentButton>
        ))}
      </SegmentedControl>
      {view === "program" ? <LoyaltySettingsSection /> : <CampaignList />}
    </div>
  );
}
