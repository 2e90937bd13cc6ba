import { type PointerEvent, useRef, useState } from "react";
import type { Rect, Size } from "@/floor/geometry";
import { tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { compressBackgroundImage, loadImage } from "./compressBackgroundImage";
import { adjustCropRect, type CropHandle } from "./cropRect";

export interface BackgroundCropDialogProps {
  source: string;
  onCancel: () => void;
  onConfirm: (dataUrl: string) => void;
  onError: () => void;
}

const CORNERS: ReadonlyArray<readonly [handle: CropHandle, place: string]> = [
  ["nw", "-start-5 -top-5 cursor-nwse-resize"],
  ["ne", "-end-5 -top-5 cursor-nesw-resize"],
  ["sw", "-start-5 -bottom-5 cursor-nesw-resize"],
  ["se", "-end-5 -bottom-5 cursor-nwse-resize"],
];

const whole = (size: Size): Rect => ({ x: 0, y: 0, ...size });

/** Chooses the part of a picture that becomes the plan's background. */
export function BackgroundCropDialog({ source, onCancel, onConfirm, onError }: BackgroundCropDialogProps) {
  const [bounds, setBounds] = useState<Size | null>(null);
  const [frame, setFrame] = useState<Rect | null>(null);
  const [isBusy, setBusy] = useState(false);
  const last = useRef({ x: 0, y: 0 });

  /** The window may change its size under the dialog: the frame keeps its part of the picture. */
  const measure = (image: HTMLImageElement | null) => {
    if (!image) return;
    const observer = new ResizeObserver(() => {
      const size = { width: image.clientWidth, height: image.clientHeight };
      // A large picture has its size before all of it is read, and does not change it again.
      if (size.width === 0 || size.height === 0) return;
      setBounds((before) => {
        const scale = before ? size.width / before.width : 1;
        setFrame((current) =>
          before && current
            ? {
                x: current.x * scale,
                y: current.y * scale,
                width: current.width * scale,
                height: current.height * scale,
              }
            : whole(size),
        );
        return size;
      });
    });

    observer.observe(image);
    return () => observer.disconnect();
  };

  const hold = (handle: CropHandle) => ({
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      event.stopPropagation();
      event.currentTarget.setPointerCapture(event.pointerId);
      last.current = { x: event.clientX, y: event.clientY };
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      if (!event.currentTarget.hasPointerCapture(event.pointerId) || !bounds) return;

      event.stopPropagation();
      const [dx, dy] = [event.clientX - last.current.x, event.clientY - last.current.y];
      last.current = { x: event.clientX, y: event.clientY };
      setFrame((current) => current && adjustCropRect(current, handle, dx, dy, bounds));
    },
  });

  const confirm = async () => {
    if (!frame || !bounds) return;
    setBusy(true);

    try {
      const image = await loadImage(source);
      const factor = image.naturalWidth / bounds.width;
      const crop = {
        x: Math.round(frame.x * factor),
        y: Math.round(frame.y * factor),
        width: Math.round(frame.width * factor),
        height: Math.round(frame.height * factor),
      };

      onConfirm(compressBackgroundImage(image, crop));
    } catch {
      onError();
    }
  };

  const place = frame ? { left: frame.x, top: frame.y, width: frame.width, height: frame.height } : {};

  return (
    <ModalShell
      title={tr("Recadrer le fond du plan")}
      onClose={onCancel}
      maxWidth="max-w-4xl"
      footer={
        <div className={ds.dialogActions}>
          <POSButton variant="ghost" disabled={!bounds} onClick={() => bounds && setFrame(whole(bounds))}>
            {tr("Image entière")}
          </POSButton>
          <POSButton variant="secondary" onClick={onCancel}>
            {tr("Annuler")}
          </POSButton>
          <POSButton disabled={!frame || isBusy} onClick={() => void confirm()}>
            {tr("Utiliser comme fond")}
          </POSButton>
        </div>
      }
    >
      <p className="mb-4 text-sm text-muted">
        {tr("Déplace le cadre ou tire ses coins : seule la zone encadrée devient le fond du plan.")}
      </p>
      <div dir="ltr" className="relative mx-auto my-2 w-fit bg-white select-none">
        <img
          ref={measure}
          src={source}
          alt=""
          draggable={false}
          onError={onError}
          className="block max-h-[60dvh] max-w-full"
        />
        {frame && (
          <div className="pointer-events-none absolute inset-0 overflow-hidden">
            <div style={place} className="absolute shadow-[0_0_0_9999px_rgb(0_0_0/0.55)]" />
          </div>
        )}
        {frame && (
          <div {...hold("move")} style={place} className="absolute cursor-move touch-none border-2 border-action">
            {CORNERS.map(([handle, place]) => (
              <span
                key={handle}
                {...hold(handle)}
                data-crop-handle={handle}
                className={cn("absolute flex size-10 touch-none items-center justify-center", place)}
              >
                <span className="size-4 rounded-full border-2 border-white bg-action" />
              </span>
            ))}
          </div>
        )}
      </div>
    </ModalShell>
  );
}
