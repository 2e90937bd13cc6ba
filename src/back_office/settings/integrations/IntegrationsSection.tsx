import { useNavigate } from "react-router";
import { useStore } from "zustand";
import type { IntegrationStatus } from "@/back_office/shared/tpeStatus";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { SettingsSection } from "@/ui/settings";
import { guardedNavigate } from "@/ui/unsaved";
import { useSectionLink } from "../screen/offeredSections";
import { RefreshRow } from "../screen/RefreshRow";
import { BOOKING_PROVIDERS, type IntegrationProvider, IntegrationProviderTiles } from "./IntegrationProviderTiles";
import { countActiveIntegrations } from "./integrationStatus";
import { useIntegrationsOverview } from "./useIntegrationsOverview";

interface IntegrationGroup {
  id: "delivery" | "payment" | "accounting" | "booking";
  title: string;
  section?: string;
  status?: IntegrationStatus;
  providers: readonly IntegrationProvider[];
}

const soon = (name: string): IntegrationProvider => ({ name, soon: true });
const STATE_BADGES = { on: ds.badge.success, off: ds.badge.neutral, unknown: ds.badge.neutral };

/** Every outside service that the restaurant can connect, and how each kind stands. */
export function IntegrationsSection() {
  const navigate = useNavigate();
  const link = useSectionLink((address) => guardedNavigate(() => void navigate(address)));
  const role = useStore(authStore, (state) => state.user?.role);
  const seesAll = role === "ADMIN" || role === "MANAGER";
  const { overview, isLoading, reload } = useIntegrationsOverview(seesAll);
  const groups: IntegrationGroup[] = [
    {
      id: "delivery",
      title: tr("Livraison"),
      section: "livraison",
      status: overview.delivery,
      providers: [tr("Uber Eats"), tr("Deliveroo"), tr("Just Eat"), tr("Deliverect"), tr("Otter")].map((name) => ({
        name,
      })),
    },
    {
      id: "payment",
      title: tr("Paiement"),
      section: "paiement",
      status: overview.payment,
      providers: [{ name: tr("Stripe Terminal") }, soon("SumUp")],
    },
    {
      id: "accounting",
      title: tr("Comptabilité"),
      section: "comptabilite",
      status: overview.accounting,
      providers: [soon("Dext"), soon("Pennylane"), soon("Tiime")],
    },
    { id: "booking", title: tr("Réservation"), providers: BOOKING_PROVIDERS() },
  ];
  const shown = groups.filter(({ id }) => seesAll || id === "payment" || id === "booking");
  const count = countActiveIntegrations(Object.values(overview));
  const knownCount = count > 1 ? tr("{{p0}} actives", { p0: count }) : tr("{{p0}} active", { p0: count });
  const countText = isLoading ? "…" : knownCount;

  return (
    <>
      <p className="px-4 text-sm text-muted">
        <strong className="text-main">{tr("Intégrations · {{p0}}", { p0: countText })}</strong>{" "}
        {tr("— touche une catégorie pour la régler.")}
      </p>
      {shown.map(({ id, title, section, status, providers }) => {
        const { onClick } = section ? link(section) : {};

        return (
          <section key={id} aria-label={title} className="overflow-hidden rounded-lg border border-border bg-surface">
            <header className="flex min-h-12 flex-wrap items-center gap-3 border-b border-border px-4 py-1">
              <h2 className={ds.text.eyebrow}>{title}</h2>
              {status && (
                <span className={cn(ds.badge.base, STATE_BADGES[status.state], status.state === "unknown" && "dimmed")}>
                  {status.text}
                </span>
              )}
              {onClick && (
                <button
                  type="button"
                  aria-label={tr("Réglages {{p0}}", { p0: title })}
                  onClick={onClick}
                  className="focus-halo ms-auto min-h-11 rounded-sm px-2 text-sm font-semibold text-action-text can-hover:underline"
                >
                  {tr("Réglages ›")}
                </button>
              )}
            </header>
            <IntegrationProviderTiles providers={providers} />
          </section>
        );
      })}
      <SettingsSection>
        <RefreshRow isLoading={isLoading} onRefresh={reload} />
      </SettingsSection>
    </>
  );
}
