import { useState } from "react";
import { Link } from "react-router";
import { tr, trPlural } from "@/i18n";
import { cn, ds, EmptyState, Panel } from "@/ui/kit";
import { percentOf } from "../amounts";
import type { CustomerStatsData, PostalCodeZone } from "../data/statsService";
import { CatchmentMap } from "./CatchmentMap";

interface CatchmentZonesProps {
  zones: readonly PostalCodeZone[];
  identifiedCustomers: number;
  origin: CustomerStatsData["origin"];
  reach: CustomerStatsData["reach"];
}

export const linkButton = cn(ds.button.base, ds.button.secondary, ds.focusRing, "min-h-11 px-4 text-sm");

/** Where the customers live. */
export function CatchmentZones({ zones, identifiedCustomers, origin, reach }: CatchmentZonesProps) {
  const [tapped, setTapped] = useState<string>();
  const selected = zones.find(({ code }) => code === tapped) ?? zones[0];
  const most = Math.max(1, ...zones.map(({ customers }) => customers));
  const hasMap = origin !== null && zones.some(({ lat }) => lat !== null);

  return (
    <Panel as="section" className="flex flex-col gap-4">
      <div>
        <h2 className={ds.text.sectionTitle}>{tr("Zone de chalandise")}</h2>
        <p className="text-sm text-muted">{tr("Où habitent vos clients · touchez un code postal pour le cibler")}</p>
      </div>
      {!selected ? (
        <EmptyState compact title={tr("Aucun code postal renseigné")} />
      ) : (
        <>
          <div className={cn("grid items-start gap-4", hasMap && "lg:grid-cols-[1fr_1.2fr]")}>
            <ol className="flex flex-col gap-1">
              {zones.map(({ code, city, customers }, index) => (
                <li key={code}>
                  <button
                    type="button"
                    aria-pressed={code === selected.code}
                    onClick={() => setTapped(code)}
                    className={cn(
                      "focus-halo grid min-h-11 w-full grid-cols-[1.5rem_3.5rem_1fr_2fr_2rem] items-center gap-2 rounded-md px-2 text-start text-sm",
                      code === selected.code ? "bg-action/10" : "can-hover:bg-surface-2",
                    )}
                  >
                    <span className="text-muted">{index + 1}</span>
                    <strong>{code}</strong>
                    <span className="truncate">{city ?? "—"}</span>
                    <span aria-hidden className="h-1.5 rounded-full bg-surface-2">
                      <span
                        className="block h-full rounded-full bg-action"
                        style={{ width: `${(customers / most) * 100}%` }}
                      />
                    </span>
                    <span className="text-end font-semibold tabular-nums">{customers}</span>
                  </button>
                </li>
              ))}
            </ol>
            {hasMap && (
              <CatchmentMap origin={origin} zones={zones} reach={reach} selected={selected.code} onSelect={setTapped} />
            )}
          </div>
          <div className="flex flex-wrap items-center gap-3 rounded-md bg-surface-2 p-3">
            <div className="min-w-40 flex-1">
              <p className="font-semibold">
                {selected.code}
                {selected.city && ` · ${selected.city}`}
              </p>
              <p className="text-sm text-muted">
                {trPlural(selected.customers, "{{n}} client", "{{n}} clients")} ·{" "}
                {percentOf(selected.customers, identifiedCustomers)} {tr("% des clients identifiés")}
              </p>
            </div>
            <Link to={`/customers?search=${encodeURIComponent(selected.code)}`} className={linkButton}>
              {tr("Voir les clients")}
            </Link>
            <Link to="/menu?section=customizations&tab=offers" className={linkButton}>
              {tr("Créer une offre pour eux")}
            </Link>
          </div>
        </>
      )}
    </Panel>
  );
}
