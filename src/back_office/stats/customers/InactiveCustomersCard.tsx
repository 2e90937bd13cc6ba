import { Sparkles } from "lucide-react";
import { Link } from "react-router";
import { tr, trPlural } from "@/i18n";
import { cn, ds, Panel } from "@/ui/kit";
import type { CustomerStatsData } from "../data/statsService";
import { linkButton } from "./CatchmentZones";

const RecommendationBadge = () => (
  <span className={cn(ds.badge.base, ds.badge.success)}>
    <Sparkles aria-hidden size={13} /> {tr("Recommandation")}
  </span>
);

/** Who has stopped coming, and what might bring them back. */
export function InactiveCustomersCard({
  inactive: { customers, days, loyaltyPoints, topZone },
}: {
  inactive: CustomerStatsData["inactive"];
}) {
  if (customers === 0) {
    return (
      <Panel as="section">
        <RecommendationBadge />
        <h2 className="mt-2 font-display text-lg font-bold">{tr("Aucun client inactif")}</h2>
        <p className="mt-1 text-sm text-muted">
          {tr("Tous vos clients connus ont commandé ces")} {days} {tr("derniers jours.")}
        </p>
      </Panel>
    );
  }

  const facts = [
    ...(loyaltyPoints > 0 ? [tr("{{p0}} points de cagnotte non utilisés", { p0: loyaltyPoints })] : []),
    ...(topZone ? [tr("{{p0}} habitent dans le {{p1}}", { p0: topZone.customers, p1: topZone.code })] : []),
  ];

  return (
    <Panel as="section" className="flex flex-col items-start">
      <RecommendationBadge />
      <h2 className="mt-2 font-display text-lg font-bold">
        {tr("Reconquérez vos")} {trPlural(customers, "{{n}} client inactif", "{{n}} clients inactifs")}
      </h2>
      <p className="mt-1 text-sm text-muted">
        {tr("Ils n'ont pas commandé depuis plus de")} {tr("{{p0}} jours", { p0: days })}
        {facts.length > 0 && ` : ${facts.join(", ")}`}
        {tr(". Une offre « 1 acheté = 1 offert » est un bon moyen de les faire revenir.")}
      </p>
      <div className="mt-4 flex flex-wrap gap-2">
        <Link to="/menu?section=customizations&tab=offers" className={cn(linkButton, ds.button.action, "border-0")}>
          {tr("Créer l'offre")}
        </Link>
        <Link to="/customers" className={linkButton}>
          {tr("Voir les clients")}
        </Link>
      </div>
    </Panel>
  );
}
