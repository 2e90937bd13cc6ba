import { MonitorSmartphone, Pause, Play, RotateCw } from "lucide-react";
import { tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import {
  formatLastHeartbeat,
  KIOSK_STATUS_LABELS,
  type Kiosk,
  type KioskStatus,
  kioskStatus,
  kioskTerminalLabel,
} from "./kiosk";

interface KioskCardProps {
  kiosk: Kiosk;
  busy: boolean;
  onToggleLock: () => void;
  onRestart: () => void;
}

const TONES: Readonly<Record<KioskStatus, { pill: string; dot: string }>> = {
  online: { pill: ds.badge.success, dot: "bg-success-solid" },
  paused: { pill: ds.badge.warning, dot: "bg-warning-solid" },
  offline: { pill: ds.badge.neutral, dot: "bg-light" },
};

export function KioskCard({ kiosk, busy, onToggleLock, onRestart }: KioskCardProps) {
  const status = kioskStatus(kiosk);
  const { pill, dot } = TONES[status];

  return (
    <li className={cn(ds.card, "flex flex-col gap-4 p-4", status === "offline" && "dimmed")}>
      <div className="flex items-start gap-3">
        <span aria-hidden className={cn("flex size-11 shrink-0 items-center justify-center rounded-md", pill)}>
          <MonitorSmartphone size={22} />
        </span>
        <div className="min-w-0 flex-1">
          <h3 className="truncate font-display font-bold">{kiosk.name}</h3>
          <p className="truncate text-sm text-muted">{kiosk.ipAddress || kiosk.serialNumber}</p>
        </div>
        <span className={cn(ds.badge.base, pill, "shrink-0")}>
          <span aria-hidden className={cn("size-2 rounded-full", dot)} />
          {KIOSK_STATUS_LABELS[status]}
        </span>
      </div>
      <dl className="grid grid-cols-[1fr_auto] gap-y-1.5 text-sm">
        <dt className="text-muted">{tr("Paiement carte")}</dt>
        <dd className="font-semibold">{kioskTerminalLabel(kiosk)}</dd>
        <dt className="text-muted">{tr("Dernier signal")}</dt>
        <dd className="font-semibold tabular-nums">{formatLastHeartbeat(kiosk.lastHeartbeat)}</dd>
      </dl>
      <div className="mt-auto flex gap-2">
        <POSButton
          variant="secondary"
          size="sm"
          data-meaning={kiosk.locked}
          disabled={busy}
          onClick={onToggleLock}
          className="min-w-0 flex-1"
        >
          {kiosk.locked ? <Play aria-hidden size={16} /> : <Pause aria-hidden size={16} />}
          {kiosk.locked ? tr("Reprendre") : tr("Mettre en pause")}
        </POSButton>
        <POSButton variant="secondary" size="sm" disabled={busy} onClick={onRestart} className="min-w-0 flex-1">
          <RotateCw aria-hidden size={16} />
          {tr("Redémarrer")}
        </POSButton>
      </div>
    </li>
  );
}
