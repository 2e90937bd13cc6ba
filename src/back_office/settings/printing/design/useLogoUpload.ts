/*
 * Checks a chosen logo, has it converted and puts it into the receipt being edited, keeping the
 * message for whatever went wrong.
 */
import { useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { tr } from "@/i18n";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import { logoFileProblem } from "@/settings/receipts/ticketDraft";
import { prepareLogoFile } from "./prepareLogoFile";

export function useLogoUpload(editReceipt: (patch: Partial<ReceiptCustomization>) => void) {
  const [logoError, setLogoError] = useState<string | null>(null);

  const handleLogoUpload = async (file: File) => {
    const problem = logoFileProblem(file);
    // Set even when there is no problem, so the message of an earlier try disappears.
    setLogoError(problem);
    if (problem) return;

    try {
      // The conversion finishes before the edit is made, so a failure leaves the former logo in
      // place.
      editReceipt({ logoDataUrl: await prepareLogoFile(file), showLogo: true });
    } catch (error) {
      reportError("PrinterSection:logoUpload", error);
      setLogoError(tr("Impossible de preparer le logo."));
    }
  };

  return { logoError, handleLogoUpload };
}
