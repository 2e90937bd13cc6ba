import { type ReactElement, type ReactNode, useCallback, useState } from "react";
import { tr } from "@/i18n";
import { ConfirmDialog, type ConfirmVariant } from "./ConfirmDialog";

export interface ConfirmLabels {
  confirm?: string;
  cancel?: string;
}

export type Confirm = (
  title: string,
  message: ReactNode,
  variant?: ConfirmVariant,
  labels?: ConfirmLabels,
) => Promise<boolean>;

interface ConfirmRequest {
  isOpen: boolean;
  title: string;
  message: ReactNode;
  variant: ConfirmVariant;
  labels?: ConfirmLabels;
  answer?: (confirmed: boolean) => void;
}

/** A question that code can wait for. The screen places `dialog` in its view, or no answer ever comes. */
export function useConfirm(): { confirm: Confirm; dialog: ReactElement } {
  const [request, setRequest] = useState<ConfirmRequest>({ isOpen: false, title: "", message: "", variant: "default" });
  const confirm = useCallback<Confirm>(
    (title, message, variant = "default", labels) =>
      new Promise((answer) => setRequest({ isOpen: true, title, message, variant, labels, answer })),
    [],
  );

  const close = (confirmed: boolean) => {
    request.answer?.(confirmed);
    setRequest((current) => ({ ...current, isOpen: false }));
  };

  const dialog = (
    <ConfirmDialog
      isOpen={request.isOpen}
      title={request.title}
      message={request.message}
      variant={request.variant}
      confirmText={request.labels?.confirm ?? (request.variant === "danger" ? tr("Supprimer") : tr("Confirmer"))}
      cancelText={request.labels?.cancel}
      onConfirm={() => close(true)}
      onCancel={() => close(false)}
    />
  );

  return { confirm, dialog };
}
