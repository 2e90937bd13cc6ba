import { Check, LoaderCircle } from "lucide-react";
import { useCallback, useId, useState } from "react";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame, DialogHeader } from "../dialogs/DialogFrame";
import { POSButton } from "../kit/POSButton";
import { ds } from "../kit/tokens";
import { CropFrame } from "./CropFrame";
import { CROP_VIEWPORT_PX, clampOffset, cropGeometry, type Offset } from "./cropGeometry";
import { exportCroppedImage, previewFailure } from "./cropImage";
import { useImagePreview } from "./useImagePreview";

export interface ImageCropModalProps {
  file: File;
  title?: string;
  /** The side of the square that comes out, in pixels. */
  outputSize?: number;
  onCancel: () => void;
  onConfirm: (file: File) => void | Promise<void>;
  /** Given the picture as it came. */
  onSkip: (file: File) => void | Promise<void>;
}

const CENTRE: Offset = { x: 0, y: 0 };

const messageOf = (error: unknown, fallback: string) => (error instanceof Error && error.message) || fallback;

/** Crops a picture to a square. The caller closes it, from its handlers. */
export function ImageCropModal(props: ImageCropModalProps) {
  const [file, setFile] = useState(props.file);
  const [generation, setGeneration] = useState(0);

  // Another picture starts with its own frame.
  if (file !== props.file) {
    setFile(props.file);
    setGeneration(generation + 1);
  }

  return <CropDialog key={generation} {...props} />;
}

function CropDialog({ file, title, outputSize = 1200, onCancel, onConfirm, onSkip }: ImageCropModalProps) {
  const id = useId();
  const { preview, error: decodeError, loading } = useImagePreview(file);
  const [viewport, setViewport] = useState(CROP_VIEWPORT_PX);
  const [zoom, setZoom] = useState(1);
  const [wanted, setWanted] = useState(CENTRE);
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string>();

  const geometry = preview && cropGeometry(viewport, preview, zoom);
  const offset = geometry ? clampOffset(wanted, geometry) : CENTRE;
  const error = failure ?? decodeError;
  const onMeasure = useCallback((side: number) => setViewport(side), []);

  const changeZoom = (value: number) => {
    // Kept as shown: zooming in again must not bring back a place that zooming out had pulled away from.
    if (preview) setWanted(clampOffset(offset, cropGeometry(viewport, preview, value)));
    setZoom(value);
  };

  const confirm = async () => {
    if (!preview || !geometry) return;

    setBusy(true);
    setFailure(undefined);

    try {
      await onConfirm(
        await exportCroppedImage({ preview, fileName: file.name, viewport, geometry, offset, outputSize }),
      );
    } catch (thrown) {
      setFailure(messageOf(thrown, tr("Recadrage impossible")));
    }

    setBusy(false);
  };

  const skip = async () => {
    setBusy(true);
    setFailure(undefined);

    try {
      await onSkip(file);
    } catch (thrown) {
      setFailure(messageOf(thrown, tr("Upload impossible")));
      setBusy(false);
    }
  };

  return (
    <DialogFrame label={title ?? tr("Recadrer la photo")} maxWidth="max-w-[420px]" layerClassName="z-80">
      <DialogHeader onClose={onCancel} isBusy={busy}>
        <div className="min-w-0 flex-1">
          <h2 className={ds.text.dialogTitle}>{title ?? tr("Recadrer la photo")}</h2>
          <p className="text-sm text-muted">{tr("Ajuste la zone visible avant l'upload.")}</p>
        </div>
      </DialogHeader>
      <DialogBody className="flex flex-col gap-4 *:shrink-0">
        <CropFrame
          url={preview?.url}
          viewport={viewport}
          geometry={geometry}
          offset={offset}
          loading={loading}
          disabled={busy}
          onMeasure={onMeasure}
          onMove={setWanted}
          onBroken={() => setFailure(previewFailure())}
        />
        <div>
          <div className="flex items-center justify-between">
            <label htmlFor={`${id}zoom`} className="text-sm font-semibold text-main">
              {tr("Zoom")}
            </label>
            <button
              type="button"
              disabled={busy}
              onClick={() => {
                setZoom(1);
                setWanted(CENTRE);
              }}
              className="focus-halo h-11 rounded-sm px-2 text-sm font-semibold text-action-text disabled:opacity-40"
            >
              {tr("Reinitialiser")}
            </button>
          </div>
          <input
            id={`${id}zoom`}
            type="range"
            min={1}
            max={3}
            step={0.01}
            value={zoom}
            disabled={busy || !preview}
            onChange={(event) => changeZoom(Number(event.target.value))}
            className="h-11 w-full"
          />
        </div>
        {error && (
          <p role="alert" className="rounded-md border border-error/20 bg-error/10 px-3 py-2 text-sm text-error">
            {error}
          </p>
        )}
        <div className="grid gap-2 sm:grid-cols-2">
          <POSButton variant="secondary" disabled={busy} onClick={skip} className="h-auto min-h-12 px-3 py-2 text-sm">
            {tr("Envoyer sans recadrer")}
          </POSButton>
          <POSButton disabled={busy || !preview} onClick={confirm}>
            {busy ? <LoaderCircle aria-hidden size={18} className="animate-spin" /> : <Check aria-hidden size={18} />}
            {tr("Valider")}
          </POSButton>
        </div>
      </DialogBody>
    </DialogFrame>
  );
}
