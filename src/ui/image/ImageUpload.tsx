import { ImagePlus, LoaderCircle, X } from "lucide-react";
import { type ChangeEvent, useRef, useState } from "react";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { ACCEPTED_IMAGE_TYPES } from "@/core/uploads/imageUpload";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { ImageCropModal } from "./ImageCropModal";
import { PhotoActionSheet } from "./PhotoActionSheet";
import { type ImageFieldOptions, useImageField } from "./useImageField";

export interface ImageUploadProps extends ImageFieldOptions {
  /** A small square for a list row: a tap always chooses another picture. */
  compact?: boolean;
  className?: string;
}

/** The image field of the forms. It holds the address of the stored picture, or the picture itself while offline. */
export function ImageUpload({ compact = false, className, ...options }: ImageUploadProps) {
  const field = useImageField(options);
  const picker = useRef<HTMLInputElement>(null);
  const [sheetOpen, setSheetOpen] = useState(false);
  const url = resolveApiImageUrl(options.value);
  const { busy } = field;

  const openPicker = () => picker.current?.click();

  const onTile = () => {
    if (busy) return;
    if (url && !compact) setSheetOpen(true);
    else openPicker();
  };

  const onFile = (event: ChangeEvent<HTMLInputElement>) => {
    const file = event.target.files?.[0];
    // Emptied at once: the same file can be chosen again.
    event.target.value = "";
    setSheetOpen(false);
    if (file) void field.chooseFile(file);
  };

  const fromSheet = (action: () => unknown) => () => {
    setSheetOpen(false);
    void action();
  };

  const tileLabel = url ? tr("Changer l'image") : tr("Ajouter une image");

  return (
    <div className={className}>
      <div className={cn("relative", compact ? "size-10" : "h-36 w-full")}>
        <button
          type="button"
          onClick={onTile}
          title={compact ? tileLabel : undefined}
          aria-label={compact || url ? tileLabel : undefined}
          aria-busy={busy}
          className={cn(
            "focus-halo relative flex size-full flex-col items-center justify-center gap-1 overflow-hidden border border-dashed border-light/60 bg-surface-2 text-muted transition-colors can-hover:border-action-text can-hover:text-main",
            compact ? "touch-target rounded-sm" : "rounded-md",
          )}
        >
          <TileContent url={url} busy={busy} compact={compact} />
        </button>
        {url && (
          <button
            type="button"
            disabled={busy}
            onClick={() => void field.remove()}
            aria-label={tr("Supprimer la photo")}
            title={tr("Supprimer la photo")}
            className={cn(
              "focus-halo absolute flex items-center justify-center rounded-full border border-border bg-surface text-error shadow-raised disabled:opacity-40",
              compact ? "-end-2 -top-2 size-5 after:absolute after:-inset-2" : "touch-target end-2 top-2 size-8",
            )}
          >
            <X aria-hidden size={compact ? 12 : 16} />
          </button>
        )}
      </div>
      {field.error && (
        <p role="alert" className="mt-1.5 text-sm text-error">
          {field.error}
        </p>
      )}
      <input
        ref={picker}
        type="file"
        accept={ACCEPTED_IMAGE_TYPES}
        onChange={onFile}
        className="hidden"
        tabIndex={-1}
        aria-hidden
      />
      {sheetOpen && url && (
        <PhotoActionSheet
          busy={busy}
          onClose={() => setSheetOpen(false)}
          onCrop={fromSheet(field.cropAgain)}
          onReplace={() => {
            setSheetOpen(false);
            openPicker();
          }}
          onRemove={fromSheet(field.remove)}
        />
      )}
      {field.source && (
        <ImageCropModal
          file={field.source}
          onCancel={field.cancelCrop}
          onConfirm={field.upload}
          onSkip={field.upload}
        />
      )}
    </div>
  );
}

function TileContent({ url, busy, compact }: { url: string | null; busy: boolean; compact: boolean }) {
  // The white that a clear picture needs is as large as the picture: in the dark theme the whole field would shine.
  if (url) return <img src={url} alt="" className="max-h-full max-w-full bg-white" />;
  const icon = busy ? (
    <LoaderCircle aria-hidden size={compact ? 16 : 28} className="animate-spin" />
  ) : (
    <ImagePlus aria-hidden size={compact ? 16 : 28} />
  );

  if (compact) return icon;

  return (
    <>
      {icon}
      <span className="text-sm font-semibold">
        {busy ? tr("Upload en cours…") : tr("Cliquer pour ajouter une image")}
      </span>
      {!busy && <span className="text-xs">{tr("JPEG · PNG · WebP · HEIC · 20 Mo max")}</span>}
    </>
  );
}
