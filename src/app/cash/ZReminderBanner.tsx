import { Clock, X } from "lucide-react";
import { useState } from "react";
import { storage } from "@/core/lib/storage";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { useOwnerAccess } from "../access/useOwnerAccess";

const SNOOZE_KEY = "caisse_z_reminder_snoozed_until";
const SNOOZE_MS = 4 * 3_600_000;

/** Asked at every redraw: the reminder comes back by itself. */
const isAhead = (time: number) => time > Date.now();

/** A cash session that nobody closed yesterday would mix two days in one report. */
export function ZReminderBanner({ onOpenClosing }: { onOpenClosing: () => void }) {
  const [snoozedUntil, setSnoozedUntil] = useState(() => Number(storage.get(SNOOZE_KEY)) || 0);
  const { can } = usePermissions();
  const { requestOwnerAccess, ownerAccessModal } = useOwnerAccess();
  if (isAhead(snoozedUntil)) return null;

  const snooze = () => {
    const until = Date.now() + SNOOZE_MS;
    storage.set(SNOOZE_KEY, String(until));
    setSnoozedUntil(until);
  };

  return (
    <>
      <div
        role="status"
        className="flex min-h-12 shrink-0 items-center gap-3 border-b border-warning/25 bg-warning/10 ps-4 pe-1 text-sm"
      >
        <Clock aria-hidden size={18} className="shrink-0 text-warning" />
        <span className="min-w-0 font-medium text-main">{tr("Caisse ouverte depuis plus de 24 h")}</span>
        {can("close_cash_session") && (
          <button
            type="button"
            onClick={() =>
              requestOwnerAccess(
                onOpenClosing,
                tr("Code patron requis"),
                tr("Entrez le code patron pour acceder a la cloture de caisse."),
              )
            }
            className="touch-target focus-halo relative h-9 shrink-0 rounded-md bg-warning-solid px-3 font-semibold text-varno-green-900"
          >
            {tr("Clôture Z")}
          </button>
        )}
        <button
          type="button"
          aria-label={tr("Masquer le rappel 4 h")}
          title={tr("Masquer le rappel 4 h")}
          onClick={snooze}
          className={cn(ds.iconButton, "ms-auto")}
        >
          <X aria-hidden size={18} />
        </button>
      </div>
      {ownerAccessModal}
    </>
  );
}
