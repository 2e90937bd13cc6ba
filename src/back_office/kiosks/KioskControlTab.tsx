import { CreditCard, Pause, Play } from "lucide-react";
import type { ReactNode } from "react";
import { tr } from "@/i18n";
import { cn, ds, ToggleSwitch } from "@/ui/kit";
import { table, tableFrame } from "@/ui/tables/tableStyles";
import { isKioskCardPaymentEnabled, KIOSK_STATUS_LABELS, type Kiosk, kioskStatus } from "./kiosk";
import { KioskPauseSettings } from "./KioskPauseSettings";

export interface KioskControlTabProps {
  kiosks: readonly Kiosk[];
  /** The list could not be read yet. */
  isUnknown: boolean;
  busy: boolean;
  onSetLocked: (kiosk: Kiosk, locked: boolean) => void;
  onSetAllLocked: (locked: boolean) => void;
  onSetCardPayment: (kiosk: Kiosk, enabled: boolean) => void;
  onSetAllCardPayment: (enabled: boolean) => void;
}

interface BulkButtonProps {
  icon: ReactNode;
  title: string;
  hint: string;
  disabled: boolean;
  onClick: () => void;
}

const BulkButton = ({ icon, title, hint, disabled, onClick }: BulkButtonProps) => (
  <button
    type="button"
    data-meaning={title}
    disabled={disabled}
    onClick={onClick}
    className={cn(
      ds.card,
      "focus-halo flex items-start gap-3 p-4 text-start transition-colors can-hover:bg-surface-2 active:bg-surface-2 disabled:opacity-50",
    )}
  >
    <span
      aria-hidden
      className="flex size-11 shrink-0 items-center justify-center rounded-md bg-action/10 text-action-text"
    >
      {icon}
    </span>
    <span>
      <span className="block font-display leading-snug font-bold">{title}</span>
      <span className="mt-1 block text-sm text-muted">{hint}</span>
    </span>
  </button>
);

/** Everything at once, for a rush or a broken terminal; each kiosk by itself; and what happens during a pause. */
export function KioskControlTab({
  kiosks,
  isUnknown,
  busy,
  onSetLocked,
  onSetAllLocked,
  onSetCardPayment,
  onSetAllCardPayment,
}: KioskControlTabProps) {
  const isAnyReachable = kiosks.some((kiosk) => kioskStatus(kiosk) !== "offline");
  const isCardBlocked = kiosks.length > 0 && !kiosks.some(isKioskCardPaymentEnabled);

  return (
    <div className="flex flex-col gap-6">
      <div className="grid gap-3 md:grid-cols-3">
        <BulkButton
          icon={<Pause size={22} />}
          title={tr("Mettre toutes les bornes en pause")}
          hint={tr("Rush, fin de service, problème en cuisine")}
          disabled={busy || !isAnyReachable}
          onClick={() => onSetAllLocked(true)}
        />
        <BulkButton
          icon={<Play size={22} />}
          title={tr("Reprendre toutes les bornes")}
          hint={tr("Les clients peuvent de nouveau commander")}
          disabled={busy || !isAnyReachable}
          onClick={() => onSetAllLocked(false)}
        />
        <BulkButton
          icon={<CreditCard size={22} />}
          title={isCardBlocked ? tr("Rétablir le paiement carte") : tr("Bloquer le paiement carte")}
          hint={
            isCardBlocked
              ? tr("Les clients peuvent payer par carte à la borne")
              : tr("TPE en panne : les clients paient au comptoir")
          }
          disabled={busy || kiosks.length === 0}
          onClick={() => onSetAllCardPayment(isCardBlocked)}
        />
      </div>
      <div className={tableFrame}>
        <table className={table}>
          <thead>
            <tr>
              <th>{tr("Borne")}</th>
              <th>{tr("Statut")}</th>
              <th>{tr("Paiement carte")}</th>
              <th>{tr("En service")}</th>
            </tr>
          </thead>
          <tbody>
            {kiosks.length === 0 && (
              <tr>
                <td colSpan={4} className="text-center text-muted">
                  {isUnknown ? tr("Impossible de charger les bornes") : tr("Aucune borne connectée.")}
                </td>
              </tr>
            )}
            {kiosks.map((kiosk) => {
              const status = kioskStatus(kiosk);
              const isCardAllowed = isKioskCardPaymentEnabled(kiosk);

              return (
                <tr key={kiosk.id}>
                  <td>
                    <span className="block font-semibold">{kiosk.name}</span>
                    <span className="block text-sm text-muted">{kiosk.ipAddress || kiosk.serialNumber}</span>
                  </td>
                  <td>{KIOSK_STATUS_LABELS[status]}</td>
                  <td>
                    <ToggleSwitch
                      size="settings"
                      label={tr("{{p0}} paiement carte", { p0: kiosk.name })}
                      checked={isCardAllowed}
                      disabled={busy}
                      onChange={() => onSetCardPayment(kiosk, !isCardAllowed)}
                    />
                  </td>
                  <td>
                    <ToggleSwitch
                      size="settings"
                      label={`${kiosk.name} ${tr("en service")}`}
                      checked={!kiosk.locked}
                      disabled={busy || status === "offline"}
                      onChange={() => onSetLocked(kiosk, !kiosk.locked)}
                    />
                  </td>
                </tr>
              );
            })}
          </tbody>
        </table>
      </div>
      <KioskPauseSettings />
    </div>
  );
}
