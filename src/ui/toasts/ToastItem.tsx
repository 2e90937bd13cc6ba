import { ArrowRight, Check, CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert, X } from "lucide-react";
import { useEffect, useState } from "react";
import type { Notif, NotifKind } from "@/core/notify/notif";
import { notifStore } from "@/core/notify/notifStore";
import { formatDay, formatDayAndTime, formatTime, tr } from "@/i18n";
import { cn } from "../kit/cn";
import { POSButton } from "../kit/POSButton";
import { guardedNavigate } from "../unsaved/unsavedChangesStore";

const KINDS: Record<NotifKind, { icon: LucideIcon; colours: string }> = {
  success: { icon: CircleCheck, colours: "border-s-success-solid [--toast-icon:var(--color-success)]" },
  error: { icon: CircleAlert, colours: "border-s-error [--toast-icon:var(--color-error)]" },
  warning: { icon: TriangleAlert, colours: "border-s-warning-solid [--toast-icon:var(--color-warning)]" },
  info: { icon: Info, colours: "border-s-info [--toast-icon:var(--color-info)]" },
};

/** So long a finger may still come down by heart on what the message has just covered. */
const NEW_MS = 1500;

interface MessageProps {
  notif: Notif;
  isLinked: boolean;
  /** Its link leads out of where it stands. */
  onOpened?: () => void;
}

/** It may have waited overnight. */
const saidAt = ({ at }: Notif): string =>
  formatDay(at) === formatDay(Date.now()) ? formatTime(at) : formatDayAndTime(at);

/** What is said, and what can be done about it. */
export function Message({ notif, isLinked, onOpened }: MessageProps) {
  const { icon: Icon, colours } = KINDS[notif.type] ?? KINDS.info;
  const { id, about, isWaiting = false, action, untilPressed } = notif;
  const { leaveNotif, removeNotif } = notifStore.getState();
  const leave = () => leaveNotif(id);

  const act = (run: () => void) => {
    run();
    removeNotif(id);
    // What it asks next is answered in the same list: over a phone's page it has no buttons.
    const next = notifStore.getState().notifs.findLast((other) => isWaiting && other.about === about);
    if (next) leaveNotif(next.id);
  };

  const note = () => {
    if (!isWaiting && Date.now() - notif.at < NEW_MS) leave();
    else removeNotif(id);
  };

  const open = () =>
    guardedNavigate(() => {
      window.location.hash = `#${notif.link}`;
      leave();
      onOpened?.();
    });

  // A wide one has its button beside the text: it then covers the till's header alone.
  const ownLine = about && (isWaiting ? "basis-full" : "min-w-[min(20rem,100%)]");

  const text = (
    <span
      className={cn(
        "flex-1 py-3 text-start text-sm font-medium leading-snug wrap-break-word",
        // Whoever has both hands busy reads what it begins with from further away.
        untilPressed && "first-line:text-base",
        // Beside a long text, the action goes below it.
        action ? "min-w-[min(12rem,100%)]" : "min-w-0",
        !isLinked && ownLine,
        about && isWaiting && "pb-1",
        // A cross leaves room enough, and a phone shows none.
        !isLinked && (isWaiting ? "pe-3" : "max-md:pe-3"),
      )}
    >
      {isWaiting && <span className="text-muted tabular-nums">{saidAt(notif)} · </span>}
      {notif.message}
    </span>
  );

  return (
    <div className={cn("flex items-start rounded-md border border-border border-s-4 bg-surface text-main", colours)}>
      <Icon aria-hidden size={20} className="ms-3 mt-3 me-2.5 shrink-0 text-(--toast-icon)" />
      <div className="flex min-w-0 flex-1 flex-wrap justify-end">
        {isLinked ? (
          <button
            type="button"
            title={tr("Ouvrir")}
            data-opens
            onClick={open}
            className={cn("flex min-h-11 min-w-0 flex-1 items-stretch rounded-sm", ownLine)}
          >
            {text}
            <span data-arrow={notif.type} className="flex w-9 shrink-0 items-center justify-center">
              <ArrowRight aria-hidden size={18} className="text-muted rtl:-scale-x-100" />
            </span>
          </button>
        ) : (
          text
        )}
        {action && (
          <POSButton variant="ghost" size="sm" onClick={() => act(action.run)} className="shrink-0 text-action-text">
            {action.label}
          </POSButton>
        )}
        {about && (
          <POSButton variant="ghost" size="sm" onClick={note} className="shrink-0 text-action-text">
            <Check aria-hidden size={18} />
            {tr("C'est noté")}
          </POSButton>
        )}
      </div>
      {!isWaiting && (
        <button
          type="button"
          aria-label={tr("Fermer")}
          onClick={leave}
          className="focus-halo flex size-11 shrink-0 items-center justify-center rounded-md text-muted can-hover:text-main"
        >
          <X aria-hidden size={18} />
        </button>
      )}
    </div>
  );
}

/** A message that comes over the page and leaves by itself. */
export function ToastItem({ notif, isLinked }: Pick<MessageProps, "notif" | "isLinked">) {
  const [visible, setVisible] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setVisible(true), 10);
    return () => clearTimeout(timer);
  }, []);

  return (
    <div
      role={notif.type === "error" ? "alert" : "status"}
      className={cn(
        "rounded-md shadow-float transition duration-300",
        visible ? "translate-y-0 opacity-100" : "-translate-y-2 opacity-0",
      )}
    >
      <Message notif={notif} isLinked={isLinked} />
    </div>
  );
}
