import { Maximize2 } from "lucide-react";
import { createPortal } from "react-dom";
import { formatMoney, tr } from "@/i18n";
import { activeGroupSummary, type DisplayPreview } from "@/register/display/displayPreview";
import { DisplayImage } from "../DisplayImage";

function statusOf(preview: DisplayPreview): string {
  if (preview.kind === "info") return tr("Fiche produit");
  return activeGroupSummary(preview) ?? tr("En cours de composition");
}

interface MinimisedPreviewCardProps {
  preview: DisplayPreview;
  onExpand: () => void;
}

/**
 * What the cashier is at, beside the customer's own choice. It hangs above the dialogs, which hang on the page itself.
 */
export const MinimisedPreviewCard = ({ preview, onExpand }: MinimisedPreviewCardProps) =>
  createPortal(
    <button
      type="button"
      onClick={onExpand}
      className="display-docked display-panel-in focus-halo fixed start-5 bottom-5 z-60 flex w-[340px] max-w-[calc(100vw-2.5rem)] items-center gap-3 rounded-lg border border-border bg-surface p-3 text-start text-main shadow-float select-none"
    >
      <DisplayImage
        src={preview.image}
        name={preview.name}
        className="size-14 rounded-md bg-surface-2 text-2xl text-muted"
      />
      <span className="min-w-0 flex-1">
        <span className="block text-sm font-semibold text-action-text">{tr("Chez le vendeur")}</span>
        <span className="block truncate font-display text-lg font-semibold">{preview.name}</span>
        <span className="block truncate text-sm text-muted">{`${statusOf(preview)} · ${formatMoney(preview.price)}`}</span>
      </span>
      <Maximize2 aria-label={tr("Agrandir")} className="size-5 shrink-0 text-muted" />
    </button>,
    document.body,
  );
