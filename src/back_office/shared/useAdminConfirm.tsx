import { type ReactElement, useCallback, useId, useState } from "react";
import { tr } from "@/i18n";
import { type Confirm, DialogBody, DialogFrame, useConfirm } from "@/ui/dialogs";
import { ds, POSButton } from "@/ui/kit";

export type Choice = "primary" | "secondary" | undefined;
export type ConfirmChoice = (
  title: string,
  message: string,
  primaryLabel: string,
  secondaryLabel: string,
) => Promise<Choice>;

interface ChoiceRequest {
  title: string;
  message: string;
  primaryLabel: string;
  secondaryLabel: string;
  answer: (choice: Choice) => void;
}

function ChoiceDialog({ title, message, primaryLabel, secondaryLabel, answer }: ChoiceRequest) {
  const messageId = useId();

  return (
    <DialogFrame label={title} describedBy={messageId} maxWidth="max-w-sm" isAlert>
      <DialogBody className="p-6">
        <h2 className={ds.text.dialogTitle}>{title}</h2>
        <p id={messageId} className="mt-2 text-[15px] leading-relaxed text-muted">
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
      </DialogBody>
    </DialogFrame>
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
