import { Link2 } from "lucide-react";
import { useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { formatTime, tr } from "@/i18n";
import { ds, POSButton, SearchInput } from "@/ui/kit";
import { filterKiosks, kioskFleetSummary } from "./kiosk";
import { KioskCard } from "./KioskCard";
import { createPairingCode, type PairingCode } from "./kioskService";
import type { KioskFleet } from "./useKioskFleet";

export interface KioskFleetTabProps {
  fleet: KioskFleet;
  search: string;
  onSearch: (search: string) => void;
  pairing: PairingCode | undefined;
  onPairing: (code: PairingCode) => void;
}

const grid = "grid gap-3 md:grid-cols-2 xl:grid-cols-3";

function Kiosks({ fleet, search }: Pick<KioskFleetTabProps, "fleet" | "search">) {
  if (fleet.isFirstLoad) {
    return (
      <div aria-busy className={grid}>
        {[1, 2, 3].map((card) => (
          <div key={card} className="h-52 animate-pulse rounded-lg bg-surface-2" />
        ))}
      </div>
    );
  }

  const found = filterKiosks(fleet.kiosks, search);

  if (found.length === 0) {
    const reason = () => {
      if (fleet.isUnknown) return tr("Impossible de charger les bornes");
      if (search) return tr("Aucune borne trouvée.");
      return tr("Aucune borne connectée. Utilise « Connecter une borne » pour obtenir un code d’appairage.");
    };

    return <p className="rounded-lg border border-dashed border-border p-8 text-center text-muted">{reason()}</p>;
  }

  return (
    <ul className={grid}>
      {found.map((kiosk) => (
        <KioskCard
          key={kiosk.id}
          kiosk={kiosk}
          busy={fleet.running === kiosk.id}
          onToggleLock={() => fleet.setLocked(kiosk, !kiosk.locked)}
          onRestart={() => fleet.restart(kiosk)}
        />
      ))}
    </ul>
  );
}

/** Each kiosk with its state, and the way to connect another one. */
export function KioskFleetTab({ fleet, search, onSearch, pairing, onPairing }: KioskFleetTabProps) {
  const [isConnecting, setConnecting] = useState(false);

  const connect = async () => {
    setConnecting(true);

    try {
      onPairing(await createPairingCode());
    } catch (error) {
      reportError("KiosksPage:pairing", error);
      toast(tr("Impossible de générer un code d’appairage"), "error");
    } finally {
      setConnecting(false);
    }
  };

  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center gap-2">
        <SearchInput
          value={search}
          onChange={onSearch}
          onClear={() => onSearch("")}
          placeholder={tr("Rechercher...")}
          aria-label={tr("Rechercher une borne")}
          containerClassName="min-w-0 flex-1"
        />
        <POSButton
          variant="action"
          size="sm"
          disabled={isConnecting}
          onClick={() => void connect()}
          className="gap-2.5 shrink-0"
        >
          <Link2 aria-hidden size={18} />
          {tr("Connecter une borne")}
        </POSButton>
      </div>
      {pairing && (
        <div role="status" className="rounded-lg border border-action/30 bg-action/10 p-4 text-center">
          <p className="text-sm">
            {tr("Saisis ce code sur la borne à connecter (valable jusqu’à")} {formatTime(pairing.expiresAt)}
            {tr(") :")}
          </p>
          <p className="mt-1 font-mono text-3xl font-bold tracking-[0.3em]">{pairing.code}</p>
        </div>
      )}
      <div className="flex flex-wrap items-baseline justify-between gap-2">
        <h2 className={ds.text.sectionTitle}>{tr("Parc de bornes")}</h2>
        {!fleet.isUnknown && <p className="text-sm text-muted">{kioskFleetSummary(fleet.kiosks)}</p>}
      </div>
      <Kiosks fleet={fleet} search={search} />
      <p className="text-sm text-muted">
        {tr(
          "Le matériel (imprimante, TPE, réseau) de chaque borne se règle dans Réglages › Appareils. Ici on pilote ce que la borne affiche et vend.",
        )}
      </p>
    </div>
  );
}
