import { type FormEvent, type KeyboardEventHandler, type ReactNode, useId, useRef } from "react";
import { CloseButton } from "../kit/CloseButton";
import { cn } from "../kit/cn";
import { ds } from "../kit/tokens";
import { mayLeave } from "../unsaved/unsavedChangesStore";
import { DialogLayer } from "./DialogLayer";
import { useCloseOnEscape } from "./useCloseOnEscape";
import { type OpeningFocus, useFocusTrap } from "./useFocusTrap";

export interface DialogFrameProps {
  /** The dialog's name for those who do not see it. */
  label: string;
  /** The id of the text that says more. */
  describedBy?: string | undefined;
  /** A width class such as "max-w-3xl". */
  maxWidth?: `max-w-${string}`;
  /**
   * As high as its content; "tall" for all the height there is, the whole screen on phones; "page" in place of the
   * page.
   */
  height?: "content" | "tall" | "page";
  /** Comes in from this side of the page, as high as it or, from the bottom, as wide. */
  side?: "start" | "end" | "bottom" | undefined;
  /** Asks something that must be answered first. */
  isAlert?: boolean;
  /** A tap beside the dialog. Without it such a tap does nothing. */
  onDismiss?: (() => void) | undefined;
  /** What Escape does: without it the same as such a tap, unless that would lose what was typed. */
  onEscape?: (() => void) | undefined;
  /** More than a text stands in it, such as a count of the drawer: Escape leaves it open. */
  holdsWork?: boolean;
  /** Where the keyboard focus starts: in the first text field, unless the keys mean something to the dialog itself. */
  focus?: Extract<OpeningFocus, "dialog">;
  onKeyDown?: KeyboardEventHandler;
  /** In it one choice leads to the next, see `keepStrayPressesOut`. */
  "data-taps"?: "choose";
  /** What its own keys do by now, see `keepStrayPressesOut`. */
  "data-meaning"?: string | number;
  /**
   * Where messages leave it free, if not at its head: "foot" where that is touched, or an amount stands there. On a
   * phone they are at its head all the same, but with "foot-always".
   */
  "data-toasts"?: "foot" | "foot-always";
  /** Of the panel. */
  className?: string;
  /** Of the dimmed layer under it. */
  layerClassName?: string;
  children: ReactNode;
}

const SIDE_LAYER = "fixed inset-0 z-50 flex bg-black/60 pb-(--covered-bottom) animate-fade-in";

const LAYERS = {
  // On a phone its buttons are at the foot, over the navigation: nearer the middle they would lie over what takes the
  // money, and whoever goes on to that at once would be taken for a double tap.
  content: cn(
    ds.overlay,
    "max-md:items-end-safe px-4 pt-4 pb-[calc(var(--covered-bottom)+16px)] sideways:pt-2 sideways:pb-[calc(var(--covered-bottom)+8px)]",
  ),
  tall: cn(
    ds.overlay,
    "md:px-4 md:pt-4 md:pb-[calc(var(--covered-bottom)+16px)] sideways:px-0 sideways:pt-0 sideways:pb-(--covered-bottom)",
  ),
  page: cn(ds.overlay, "bg-background text-main"),
  start: SIDE_LAYER,
  end: cn(SIDE_LAYER, "justify-end"),
  bottom: cn(SIDE_LAYER, "items-end"),
};

const PANELS = {
  content: cn(ds.modal, "max-h-full"),
  tall: cn(
    ds.modal,
    "h-full max-h-184 max-md:max-h-none max-md:rounded-none max-md:border-0 sideways:max-w-none sideways:rounded-none sideways:border-0",
  ),
  page: "h-full",
  start: "h-full border-e border-border bg-surface text-main shadow-float",
  end: "h-full border-s border-border bg-surface text-main shadow-float",
  bottom: "h-[88dvh] max-h-full animate-sheet-in rounded-t-lg bg-background text-main shadow-float",
};

const IS_AS_WIDE_AS_THE_PAGE: ReadonlySet<keyof typeof PANELS> = new Set(["page", "bottom"]);

/**
 * The frame of every dialog: its layer, its size, its name and the keyboard focus. What is in it is the caller's, from
 * top to bottom: a `DialogHeader`, a `DialogBody` that scrolls, a `footer` that stays.
 */
export function DialogFrame({
  label,
  describedBy,
  maxWidth = "max-w-lg",
  height = "content",
  side,
  isAlert = false,
  onDismiss,
  onEscape,
  holdsWork = false,
  focus,
  onKeyDown,
  "data-taps": taps,
  "data-meaning": meaning,
  "data-toasts": toasts,
  className,
  layerClassName,
  children,
}: DialogFrameProps) {
  const trap = useFocusTrap({ focus });
  const id = useId();
  const hasTyped = useRef(false);

  const noteTyping = ({ target, currentTarget }: FormEvent) => {
    const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
    // What is typed in a dialog above this one comes by here too, and a search that Escape has emptied.
    if (isField && target.value !== "" && currentTarget.contains(target)) hasTyped.current = true;
  };

  useCloseOnEscape(id, onEscape ?? onDismiss, () => {
    if (holdsWork) return false;
    // An editor asks about its edits.
    if (onEscape || !hasTyped.current || !mayLeave()) return true;
    // One key loses no text, and the second one is meant.
    hasTyped.current = false;
    return false;
  });
  const shape = side ?? height;

  return (
    <DialogLayer className={cn(LAYERS[shape], layerClassName)} {...(onDismiss ? { onDismiss } : {})}>
      {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- typed digits go to the pad */}
      <div
        ref={trap}
        id={id}
        role={isAlert ? "alertdialog" : "dialog"}
        aria-modal="true"
        aria-label={label}
        aria-describedby={describedBy}
        onKeyDown={onKeyDown}
        onInput={noteTyping}
        data-taps={taps}
        data-meaning={meaning}
        data-toasts={toasts}
        className={cn(
          "flex w-full flex-col overflow-hidden outline-none",
          PANELS[shape],
          !IS_AS_WIDE_AS_THE_PAGE.has(shape) && maxWidth,
          className,
        )}
      >
        {children}
      </div>
    </DialogLayer>
  );
}

export interface DialogHeaderProps {
  /** Without it the dialog has no close button at its head. */
  onClose?: (() => void) | undefined;
  /** What is under way must end first: the close button waits. */
  isBusy?: boolean;
  className?: string;
  children: ReactNode;
}

/**
 * The line at the head of a dialog: a text is its title, anything else stands as it is. A `header` would be read out as
 * the page's own.
 */
export function DialogHeader({ onClose, isBusy, className, children }: DialogHeaderProps) {
  return (
    <div
      className={cn(
        "flex min-h-15 shrink-0 items-center gap-3 border-b border-border py-2 ps-5",
        onClose ? "pe-2" : "pe-5",
        className,
      )}
    >
      {typeof children === "string" ? (
        <h2 className={cn(ds.text.dialogTitle, "min-w-0 flex-1 break-words")}>{children}</h2>
      ) : (
        children
      )}
      {onClose && <CloseButton disabled={isBusy} onClick={onClose} className="ms-auto" />}
    </div>
  );
}

/** The part of a dialog that scrolls. */
export const DialogBody = ({ className, children }: { className?: string; children: ReactNode }) => (
  <div className={cn("min-h-0 flex-1 overflow-y-auto overscroll-contain p-5", className)}>{children}</div>
);
