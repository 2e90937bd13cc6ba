import { X } from "lucide-react";
import type { KeyboardEventHandler, ReactNode } from "react";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { ds } from "../kit/tokens";
import { DialogLayer } from "./DialogLayer";
import { type OpeningFocus, useFocusTrap } from "./useFocusTrap";

export interface DialogFrameProps {
  /** The dialog's name for those who do not see it. */
  label: string;
  /** The id of the text that says more. */
  describedBy?: string | undefined;
  /** A width class such as "max-w-3xl". */
  maxWidth?: `max-w-${string}`;
  /** As high as its content; "tall" for all the height there is, the whole screen on phones; "page" in place of the page. */
  height?: "content" | "tall" | "page";
  /** Asks something that must be answered first. */
  isAlert?: boolean;
  /** A tap beside the dialog. Without it such a tap does nothing. */
  onDismiss?: (() => void) | undefined;
  /** Where the keyboard focus starts. */
  focus?: OpeningFocus;
  onKeyDown?: KeyboardEventHandler;
  /** Of the panel. */
  className?: string;
  /** Of the dimmed layer under it. */
  layerClassName?: string;
  children: ReactNode;
}

const LAYERS = {
  content: "px-4 pt-4 pb-[calc(var(--covered-bottom)+16px)]",
  tall: "md:px-4 md:pt-4 md:pb-[calc(var(--covered-bottom)+16px)]",
  page: "bg-background text-main",
};

const PANELS = {
  content: cn(ds.modal, "max-h-full"),
  tall: cn(ds.modal, "h-full max-h-184 max-md:max-h-none max-md:rounded-none max-md:border-0"),
  page: "h-full",
};

/**
 * The frame of every dialog: its layer, its size, its name and the keyboard focus. What is in it is the caller's, from
 * top to bottom: a `DialogHeader`, a `DialogBody` that scrolls, a `footer` that stays.
 */
export function DialogFrame({ label, describedBy, maxWidth = "max-w-lg", height = "content", isAlert = false, onDismiss, focus, onKeyDown, className, layerClassName, children }: DialogFrameProps) {
  const trap = useFocusTrap({ focus });
  return (
    <DialogLayer className={cn(ds.overlay, LAYERS[height], layerClassName)} {...(onDismiss ? { onDismiss } : {})}>
      {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- typed digits go where the keys of a pad go */}
      <div
        ref={trap}
        role={isAlert ? "alertdialog" : "dialog"}
        aria-modal="true"
        aria-label={label}
        aria-describedby={describedBy}
        tabIndex={focus === "dialog" ? -1 : undefined}
        onKeyDown={onKeyDown}
        className={cn("flex w-full flex-col overflow-hidden outline-none", PANELS[height], height !== "page" && maxWidth, className)}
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

/** The line at the head of a dialog: a text is its title, anything else stands as it is. */
export function DialogHeader({ onClose, isBusy, className, children }: DialogHeaderProps) {
  return (
    <header className={cn("flex min-h-15 shrink-0 items-center gap-3 border-b border-border py-2 ps-5", onClose ? "pe-2" : "pe-5", className)}>
      {typeof children === "string" ? <h2 className={cn(ds.text.dialogTitle, "min-w-0 flex-1 break-words")}>{children}</h2> : children}
      {onClose && (
        <button type="button" disabled={isBusy} onClick={onClose} aria-label={tr("Fermer")} title={tr("Fermer")} className={cn(ds.iconButton, "ms-auto")}>
          <X aria-hidden size={20} />
        </button>
      )}
    </header>
  );
}

/** The part of a dialog that scrolls. */
export const DialogBody = ({ className, children }: { className?: string; children: ReactNode }) => (
  <div className={cn("min-h-0 flex-1 overflow-y-auto overscroll-contain p-5", className)}>{children}</div>
);
