import type { ReactNode } from "react";
import { DialogBody, DialogFrame, type DialogFrameProps, DialogHeader } from "./DialogFrame";

export interface ModalShellProps extends Pick<DialogFrameProps, "maxWidth" | "height" | "onEscape"> {
  title: string;
  /** Stands at the head in place of the title, beside the close button. */
  header?: ReactNode;
  onClose: () => void;
  children: ReactNode;
  footer?: ReactNode;
}

/** The usual dialog: a title that says what it is, a body that scrolls, buttons that stay. */
export function ModalShell({ title, header, onClose, children, footer, ...size }: ModalShellProps) {
  return (
    // A touch beside it closes as Escape does: where that asks about what was typed, so does the touch.
    <DialogFrame label={title} onDismiss={size.onEscape ?? onClose} {...size}>
      <DialogHeader onClose={onClose}>{header ?? title}</DialogHeader>
      <DialogBody>{children}</DialogBody>
      {footer && <footer className="shrink-0 border-t border-border px-5 py-3">{footer}</footer>}
    </DialogFrame>
  );
}
