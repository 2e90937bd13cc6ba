import { Minimize2 } from "lucide-react";
import { tr } from "@/i18n";
import type { DisplayPreview } from "@/register/display/displayPreview";
import { cn, ds } from "@/ui/kit";
import { PreviewComposer } from "./PreviewComposer";
import { PreviewInfoSheet } from "./PreviewInfoSheet";

interface PreviewPanelProps {
  preview: DisplayPreview;
  /** Only where the customer has something else to do on the screen. */
  onMinimise?: () => void;
}

export const PreviewPanel = ({ preview, onMinimise }: PreviewPanelProps) => (
  <section className="display-panel-in flex min-h-0 flex-1 flex-col">
    <div className="flex min-h-14 shrink-0 items-center gap-4 bg-action px-6 py-1.5 text-action-foreground">
      <p className="min-w-0 flex-1 truncate text-xl font-semibold">
        {preview.kind === "info" ? tr("Le vendeur vous présente") : tr("Le vendeur compose votre produit")}
      </p>
      {onMinimise && (
        <button
          type="button"
          onClick={onMinimise}
          className={cn(ds.button.base, ds.button.secondary, "focus-halo h-12 px-5 text-lg")}
        >
          <Minimize2 aria-hidden className="size-5" />
          {tr("Réduire")}
        </button>
      )}
    </div>
    {preview.kind === "info" ? <PreviewInfoSheet preview={preview} /> : <PreviewComposer preview={preview} />}
  </section>
);
