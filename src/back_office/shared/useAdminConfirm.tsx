import { type ReactElement, useCallback, useId, useState } from "react";
import { tr } from "@/i18n";
import { type Confirm, DialogLayer, useConfirm, useFocusTrap } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";

export type Choice = "primary" | "secondary" | undefined;
export type ConfirmChoice = (title: string, message: string, primaryLabel: string, secondaryLabel: string) => Promise<Choice>;

interface ChoiceRequest {
  title: string;
  message: string;
  primaryLabel: string;
  secondaryLabel: string;
  answer: (choice: Choice) => void;
}

function ChoiceDialog({ title, message, primaryLabel, secondaryLabel, answer }: ChoiceRequest) {
  const id = useId();
  const trap = useFocusTrap();
  return (
    <DialogLayer className={ds.overlay}>
      <div ref={trap} role="alertdialog" aria-modal="true" aria-labelledby={`${id}title`} aria-describedby={`${id}message`} className={cn(ds.modal, "mx-4 w-full max-w-sm p-6")}>
        <h2 id={`${id}title`} className={ds.text.dialogTitle}>
          {title}
        </h2>
        <p id={`${id}message`} className="mt-2 text-[15px] leading-relaxed text-muted">
          {message}
        </p>
        <div className="mt-6 flex flex-col gap-2">
          <POSButton onClick={() => answer("primary")}>{primaryLabel}</POSButton>
          <POSButton variant="secondary" onClick={() => answer("secondary")}>
            {secondaryLabel}
          </POSButton>
          <POSButton variant="ghost" onClick={() => answer(undefined)}>
            {tr("Annuler")}
          </POSButton>
        </div>
      </div>
    </DialogLayer>
  );
}

/** The questions of the back office. Only their buttons answer them. The screen places `dialog` in its view. */
export function useAdminConfirm(): { confirm: Confirm; confirmChoice: ConfirmChoice; dialog: ReactElement } {
  const { confirm, dialog } = useConfirm();
  const [request, setRequest] = useState<ChoiceRequest>();
  const confirmChoice = useCallback<ConfirmChoice>(
    (title, message, primaryLabel, secondaryLabel) =>
      new Promise((resolve) => {
        const answer = (choice: Choice) => {
          setRequest(undefined);
          resolve(choice);
        };
        setRequest({ title, message, primaryLabel, secondaryLabel, answer });
      }),
    [],
  );
  return {
    confirm,
    confirmChoice,
    dialog: (
      <>
        {dialog}
        {request && <ChoiceDialog {...request} />}
      </>
    ),
  };
}
