/**
 * A till that broke with its drawer open is counted from another one, by somebody who may close tills. Its money is in
 * the Z of the day on which it was opened; what it still sends afterwards is in the next closing, of whichever till
 * (`givenUpTills`).
 */
import { fetchOpenTills, type OpenTill } from "@/core/cash/openTills";
import { deviceStatus } from "@/core/device/devices";
import { usePermissions } from "@/core/permissions/usePermissions";
import { getDeviceId } from "@/core/session/device";
import { formatDayAndTime, tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import { useLoaded } from "@/ui/page/useLoaded";

export const isSwitchedOn = ({ heardAt }: OpenTill): boolean =>
  deviceStatus({ active: true, lastHeartbeat: heardAt }) === "online";

/** Who opened it, and when. */
const openedText = ({ openedAt, openedBy }: OpenTill): string =>
  tr("Ouverte le {{p0}} par {{p1}}", { p0: formatDayAndTime(openedAt), p1: openedBy ?? tr("un collègue") });

function heardText(till: OpenTill): string {
  if (isSwitchedOn(till)) return tr("Allumée en ce moment");

  return till.heardAt
    ? tr("Plus de nouvelles depuis le {{p0}}", { p0: formatDayAndTime(till.heardAt) })
    : tr("Plus de nouvelles");
}

/**
 * The other tills whose drawer is still to be counted: their money is in no Z yet. Read again with each new `question`.
 */
export const useOtherOpenTills = (question = "") =>
  useLoaded(question, async () => (await fetchOpenTills()).filter(({ deviceId }) => deviceId !== getDeviceId()), {
    keepsLast: true,
  });

/** Nothing when every other till is closed. */
export function OpenTills({
  of,
  onCount,
}: {
  of: ReturnType<typeof useOtherOpenTills>;
  onCount: (till: OpenTill) => void;
}) {
  const { can } = usePermissions();
  if (!of.error && !of.value?.length) return null;

  return (
    <section className={cn(of.value && "rounded-lg border border-warning/40 bg-warning/10 p-4 pb-1")}>
      {of.value && <h3 className={ds.text.sectionTitle}>{tr("Autres caisses encore ouvertes")}</h3>}
      <LoadedList of={of} empty={null} failure={tr("Impossible de savoir quelles caisses sont encore ouvertes")}>
        {(tills) => (
          <ul className="divide-y divide-border">
            {tills.map((till) => (
              <li key={till.sessionId} className="flex flex-wrap items-center gap-x-3 gap-y-2 py-3">
                <div className="min-w-44 flex-1">
                  <p className="break-words font-semibold text-main">{till.name}</p>
                  <p className="text-sm text-muted">{openedText(till)}</p>
                  <p className="text-sm text-muted">{heardText(till)}</p>
                </div>
                {can("close_cash_session") && (
                  <POSButton
                    variant="secondary"
                    size="sm"
                    onClick={() => onCount(till)}
                    aria-label={tr("Compter {{p0}}", { p0: till.name })}
                    className="px-4"
                  >
                    {tr("Compter")}
                  </POSButton>
                )}
              </li>
            ))}
          </ul>
        )}
      </LoadedList>
    </section>
  );
}
