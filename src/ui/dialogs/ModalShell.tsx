import { X } from "lucide-react";
import { type ReactNode, useId } from "react";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { ds } from "../kit/tokens";
import { DialogLayer } from "./DialogLayer";
import { useFocusTrap } from "./useFocusTrap";

export interface ModalShellProps {
  title: string;
  onClose: () => void;
  children: ReactNode;
  footer?: ReactNode;
  /** A width class such as "max-w-3xl". */
  maxWidth?: `max-w-${string}`;
}

export function ModalShell({ title, onClose, children, footer, maxWidth = "max-w-lg" }: ModalShellProps) {
  const titleId = useId();
  const trap = useFocusTrap({ alwaysFocusFirst: true });
  return (
    <DialogLayer className="fixed inset-0 z-50 flex overflow-y-auto bg-black/60 px-4 pt-4 pb-[calc(var(--covered-bottom)+16px)] animate-fade-in" onDismiss={onClose}>
      <div
        ref={trap}
        role="dialog"
        aria-modal="true"
        aria-labelledby={titleId}
        className={cn(ds.modal, "m-auto flex max-h-[min(90dvh,calc(100dvh-var(--covered-bottom)-32px))] w-full flex-col overflow-hidden", maxWidth)}
      >
        <header className="flex shrink-0 items-center justify-between gap-3 border-b border-border py-2 ps-5 pe-2">
          <h2 id={titleId} className={cn(ds.text.dialogTitle, "min-w-0")}>
            {title}
          </h2>
          <button type="button" onClick={onClose} aria-label={tr("Fermer")} title={tr("Fermer")} className={ds.iconButton}>
            <X aria-hidden size={20} />
          </button>
        </header>
        <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain p-5">{children}</div>
        {footer && <footer className="shrink-0 border-t border-border px-5 py-3">{footer}</footer>}
      </div>
    </DialogLayer>
  );
}
