import { tr } from "@/i18n";
import { buildLabelLines, type LabelPayload } from "@/printing/render/labels/labelLines";
import { cn } from "@/ui/kit";

/** The labels of an order, one under the other. */
export function LabelPreview({ data }: { data: LabelPayload }) {
  return (
    <div role="img" aria-label={tr("Aperçu étiquette produit")} className="flex flex-col gap-3">
      {buildLabelLines(data).map((label, index) => (
        <div
          key={index}
          className="mx-auto min-h-44 w-full max-w-64 rounded-md bg-white px-3 py-2 font-mono text-xs leading-[1.35] text-black shadow-raised"
        >
          {label.map(({ text, large }, line) => (
            <p key={line} className={cn("min-h-[1.35em] whitespace-pre-wrap", large && "text-base font-bold")}>
              {text}
            </p>
          ))}
        </div>
      ))}
    </div>
  );
}
