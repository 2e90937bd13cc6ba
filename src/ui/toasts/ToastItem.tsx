import { ArrowRight, CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert, X } from "lucide-react";
import { type MouseEvent, useEffect, useState } from "react";
import { type Notif, type NotifKind, notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { ds } from "../kit/tokens";
import { guardedNavigate } from "../unsaved/unsavedChangesStore";

const KINDS: Record<NotifKind, { icon: LucideIcon; colours: string }> = {
  success: { icon: CircleCheck, colours: "border-s-success-solid [--toast-icon:var(--color-success)]" },
  error: { icon: CircleAlert, colours: "border-s-error [--toast-icon:var(--color-error)]" },
  warning: { icon: TriangleAlert, colours: "border-s-warning-solid [--toast-icon:var(--color-warning)]" },
  info: { icon: Info, colours: "border-s-info [--toast-icon:var(--color-info)]" },
};

/** So long a finger may still come down by heart on what the message has just covered. */
const NEW_MS = 1500;

/**
 * The message covers a place where people choose by heart, as on a phone the categories: the finger meant what lies
 * there, and the next dish would go to the table that opens. The arrow is touched by who has seen it.
 */
function isMeantForPlaceBelow({ currentTarget, target, detail, clientX: x, clientY: y }: MouseEvent): boolean {
  // By a key or a screen reader.
  if (detail === 0 || (target instanceof Element && target.closest("[data-arrow]"))) return false;
  const message = currentTarget.parentElement;
  const below = document.elementsFromPoint(x, y).find((element) => !message?.contains(element));
  return Boolean(below?.closest("[data-taps]"));
}

export function ToastItem({ notif, isLinked }: { notif: Notif; isLinked: boolean }) {
  const [visible, setVisible] = useState(false);
  const [shownAt] = useState(() => performance.now());
  useEffect(() => {
    const timer = setTimeout(() => setVisible(true), 10);
    return () => clearTimeout(timer);
  }, []);
  const { icon: Icon, colours } = KINDS[notif.type] ?? KINDS.info;
  const remove = () => notifStore.getState().removeNotif(notif.id);

  const open = (event: MouseEvent) => {
    if (isMeantForPlaceBelow(event)) {
      if (notif.about === undefined) return remove();
      // What must not be forgotten stays until it is closed. Once it has been there for a while, it is what is meant.
      if (performance.now() - shownAt < NEW_MS) return;
    }

    guardedNavigate(() => {
      window.location.hash = `#${notif.link}`;
      remove();
    });
  };

  const text = (
    <span
      className={cn(
        "flex-1 py-3 text-start text-sm font-medium leading-snug wrap-break-word",
        // Beside a long text, the action goes below it.
        notif.action ? "min-w-48" : "min-w-0",
      )}
    >
      {notif.message}
    </span>
  );

  return (
    <div
      role={notif.type === "error" ? "alert" : "status"}
      className={cn(
        "pointer-events-auto flex items-start rounded-md border border-border border-s-4 bg-surface text-main shadow-float transition duration-300",
        visible ? "translate-y-0 opacity-100" : "-translate-y-2 opacity-0",
        colours,
      )}
    >
      <Icon aria-hidden size={20} className="ms-3 mt-3 me-2.5 shrink-0 text-(--toast-icon)" />
      <div className="flex min-w-0 flex-1 flex-wrap justify-end">
        {isLinked ? (
          <button
            type="button"
            title={tr("Ouvrir")}
            onClick={open}
            className="flex min-h-11 min-w-0 flex-1 items-stretch rounded-sm"
          >
            {text}
            <span data-arrow className="flex w-9 shrink-0 items-center justify-center">
              <ArrowRight aria-hidden size={18} className="text-muted rtl:-scale-x-100" />
            </span>
          </button>
        ) : (
          text
        )}
        {notif.action && (
          <button
            type="button"
            onClick={() => {
              notif.action?.run();
              remove();
            }}
            className={cn(ds.button.base, ds.button.ghost, ds.focusRing, "h-11 shrink-0 px-3 text-sm text-action-text")}
          >
            {notif.action.label}
          </button>
        )}
      </div>
      <button
        type="button"
        aria-label={tr("Fermer")}
        onClick={remove}
        className="focus-halo flex size-11 shrink-0 items-center justify-center rounded-md text-muted can-hover:text-main"
      >
        <X aria-hidden size={18} />
      </button>
    </div>
  );
}
