/*
 * Shows the offered version in a floating card, with a way to download it and two ways to put it
 * off. Visibility is computed at each render from the store's offer, tracking and clock together
 * with the staff lock. Putting off goes through the store, which moves the hiding time and so
 * takes the card away; the same time then feeds the confirmation and the scheduled notification.
 */
import { Download, X } from "lucide-react";
import { useId } from "react";
import { useStore } from "zustand";
import { notifStore } from "@/core/notify/notifStore";
import { scheduleUpdateNotification } from "@/core/platform/notifications";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { dateLocale, tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import { usePageMark } from "@/ui/page/usePageMark";
import { appUpdateStore } from "./appUpdateStore";
import { isUpdateBannerVisible, mandatoryDeadline, UPDATE_VERSION } from "./updateOffer";
import { openUpdateDownload } from "./updateService";

/**
 * The weekday is needed because a reminder or a deadline can fall on the next day.
 */
const reminderTime = (time: number) =>
  new Intl.DateTimeFormat(dateLocale(), { weekday: "short", hour: "2-digit", minute: "2-digit" }).format(time);

/**
 * The argument is the name of the store action itself, so a new delay needs an action of the same
 * name. At 10:00 "later" gives 14:00, but a mandatory version due at 12:00 gives 12:00.
 */
function putOff(delay: "later" | "tomorrow") {
  appUpdateStore.getState()[delay]();
  // Read again after the action: the store replaces its tracking object, and one taken earlier
  // would still hold the old hiding time.
  const { tracking } = appUpdateStore.getState();
  // The store may have settled on an earlier time than was asked for, so its value is the one
  // announced. Without tracking the action changes nothing, and no notification is scheduled.
  const time = tracking?.hiddenUntil ?? Date.now();
  notifStore.getState().addNotif(tr("Rappel programme a {{p0}}", { p0: reminderTime(time) }), "info");
  if (tracking) void scheduleUpdateNotification(tracking.version, new Date(time));
}

/** Says that there is a newer version, and goes away until the moment the person chose. */
export function UpdateBanner() {
  // The clock comes from the store and not from Date.now(), so a tick renders the card again and
  // brings it back once its hiding time is reached.
  const { update, tracking, now } = useStore(appUpdateStore);
  const isLocked = useStore(staffLockStore, (state) => state.locked);
  const titleId = useId();
  // On the lock screen it would cover the names of the team. It is shown again once somebody signs in.
  const isShown = !isLocked && update !== null && tracking !== null && isUpdateBannerVisible(tracking, now);
  // Stands before the early return because hooks must run in the same order at every render; the
  // flag carries whether the card is there.
  usePageMark("update-card", isShown);
  if (!isShown) return null;

  // Null for an optional version, which leaves the warning out. Otherwise it still lies ahead of
  // the store's clock, since the card gives way to the blocking dialog at that moment.
  const deadline = mandatoryDeadline(tracking);

  return (
    <section
      aria-labelledby={titleId}
      className={cn(
        ds.card,
        "fixed bottom-[calc(var(--caisse-above-bottom-nav,0px)+var(--cart-toggle-height)+16px)] start-4 z-40 w-[min(380px,calc(100vw-32px))] p-4 text-main shadow-float animate-scale-in",
      )}
    >
      <div className="flex items-start gap-3">
        <span aria-hidden className="grid size-10 shrink-0 place-items-center rounded-md bg-action/10 text-action-text">
          <Download size={20} />
        </span>
        <div className="min-w-0 flex-1">
          <h2 id={titleId} className="font-display text-base font-bold">
            {tr("Mise a jour")} {update.version}
          </h2>
          <p className="text-sm text-muted">
            {tr("Version actuelle :")} {UPDATE_VERSION}
          </p>
        </div>
        <button
          type="button"
          aria-label={tr("Masquer")}
          title={tr("Masquer")}
          onClick={() => putOff("later")}
          className={cn(ds.iconButton, "-me-2 -mt-2")}
        >
          <X aria-hidden size={20} />
        </button>
      </div>
      {deadline !== null && (
        <p className="mt-3 rounded-sm bg-warning/10 p-2.5 text-sm font-medium text-warning">
          {tr("Obligatoire : la caisse se bloquera le {{p0}} si elle n’est pas mise à jour.", {
            p0: reminderTime(deadline),
          })}
        </p>
      )}
      {update.releaseNotes && (
        <p className="mt-3 line-clamp-3 whitespace-pre-line text-sm text-muted">{update.releaseNotes}</p>
      )}
      <POSButton variant="action" onClick={() => openUpdateDownload(update)} className="mt-4 w-full">
        {tr("Mettre a jour maintenant")}
      </POSButton>
      <div className="mt-2 grid grid-cols-2 gap-2">
        <POSButton variant="secondary" onClick={() => putOff("later")} className="px-3">
          {tr("Plus tard")}
        </POSButton>
        <POSButton variant="secondary" onClick={() => putOff("tomorrow")} className="px-3">
          {tr("Demain matin")}
        </POSButton>
      </div>
      <p className="mt-3 text-xs text-muted">
        {tr("La mise à jour reste signalée en haut de l’écran tant qu’elle n’est pas faite.")}
      </p>
    </section>
  );
}
