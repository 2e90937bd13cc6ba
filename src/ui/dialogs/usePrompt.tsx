import { type ReactElement, useCallback, useState } from "react";
import { PromptDialog, type PromptField, type PromptValues } from "./PromptDialog";

export type Prompt = (title: string, fields: readonly PromptField[]) => Promise<PromptValues | null>;

interface PromptRequest {
  isOpen: boolean;
  /** Each question starts from its own defaults. */
  number: number;
  title: string;
  fields: readonly PromptField[];
  answer?: (values: PromptValues | null) => void;
}

/** A small form that code can wait for; null when it was cancelled. The screen places `dialog` in its view. */
export function usePrompt(): { prompt: Prompt; dialog: ReactElement } {
  const [request, setRequest] = useState<PromptRequest>({ isOpen: false, number: 0, title: "", fields: [] });
  const prompt = useCallback<Prompt>(
    (title, fields) =>
      new Promise((answer) =>
        setRequest((current) => ({ isOpen: true, number: current.number + 1, title, fields, answer })),
      ),
    [],
  );

  const close = (values: PromptValues | null) => {
    request.answer?.(values);
    setRequest((current) => ({ ...current, isOpen: false }));
  };

  const dialog = (
    <PromptDialog
      key={request.number}
      isOpen={request.isOpen}
      title={request.title}
      fields={request.fields}
      onConfirm={close}
      onCancel={() => close(null)}
    />
  );

  return { prompt, dialog };
}
