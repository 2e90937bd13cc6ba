import { tr } from "@/i18n";
import type { PrintPayload } from "@/printing/model/printPayload";
import { effectiveReceiptCustomization, paperColumns } from "@/printing/render/receiptFormat";
import { cn } from "@/ui/kit";
import { PaperLines } from "./PaperLines";
import { usePrintedLines } from "./usePrintedLines";

/** A document as it comes out of this till's printer. */
export function ReceiptPreview({ data, label }: { data: PrintPayload; label: string }) {
  const { paperWidth, logoDataUrl } = effectiveReceiptCustomization(data);
  const lines = usePrintedLines(data, paperWidth);

  return (
    <div
      className={cn(
        "mx-auto w-full bg-white px-3 py-4 text-black shadow-raised",
        paperWidth === "58" ? "max-w-56" : "max-w-80",
      )}
    >
      {lines ? (
        <PaperLines lines={lines} columns={paperColumns(paperWidth)} logo={logoDataUrl} label={label} />
      ) : (
        <p className="py-8 text-center text-sm">{tr("Aperçu en cours…")}</p>
      )}
    </div>
  );
}
