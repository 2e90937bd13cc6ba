import { LoaderCircle, Move } from "lucide-react";
import { type PointerEvent, useLayoutEffect, useRef } from "react";
import { tr } from "@/i18n";
import { type CropGeometry, clampOffset, type Offset, pictureCorner } from "./cropGeometry";

export interface CropFrameProps {
  url?: string;
  viewport: number;
  geometry?: CropGeometry;
  offset: Offset;
  loading: boolean;
  disabled: boolean;
  onMeasure: (side: number) => void;
  onMove: (offset: Offset) => void;
  onBroken: () => void;
}

interface Drag {
  pointerId: number;
  x: number;
  y: number;
  offset: Offset;
}

/** The square through which the picture is seen and pushed around. */
export function CropFrame({
  url,
  viewport,
  geometry,
  offset,
  loading,
  disabled,
  onMeasure,
  onMove,
  onBroken,
}: CropFrameProps) {
  const frame = useRef<HTMLDivElement>(null);
  const drag = useRef<Drag>(undefined);

  useLayoutEffect(() => {
    const element = frame.current;
    if (!element) return;

    const measure = () => {
      const side = Math.round(element.clientWidth);
      if (side > 0) onMeasure(side);
    };

    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [onMeasure]);

  const start = (event: PointerEvent<HTMLDivElement>) => {
    if (!geometry || disabled) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { pointerId: event.pointerId, x: event.clientX, y: event.clientY, offset };
  };

  const move = (event: PointerEvent) => {
    const current = drag.current;
    if (!geometry || current?.pointerId !== event.pointerId) return;
    onMove(
      clampOffset(
        { x: current.offset.x + event.clientX - current.x, y: current.offset.y + event.clientY - current.y },
        geometry,
      ),
    );
  };

  const end = (event: PointerEvent) => {
    if (drag.current?.pointerId === event.pointerId) drag.current = undefined;
  };

  const corner = geometry && pictureCorner(viewport, geometry, offset);

  return (
    <div
      ref={frame}
      dir="ltr"
      onPointerDown={start}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
      className="relative mx-auto aspect-square w-full max-w-80 cursor-grab touch-none select-none overflow-hidden rounded-md bg-surface-2 active:cursor-grabbing"
    >
      {url && geometry && corner && (
        <img
          src={url}
          alt=""
          draggable={false}
          onError={onBroken}
          className="absolute start-0 top-0 max-w-none"
          style={{
            width: geometry.width,
            height: geometry.height,
            transform: `translate(${corner.x}px, ${corner.y}px)`,
          }}
        />
      )}
      <div
        aria-hidden
        className="pointer-events-none absolute inset-0 rounded-md inset-ring-2 inset-ring-white shadow-[inset_0_0_0_3px_rgb(0_0_0/0.25)]"
      >
        <div className="absolute inset-y-0 left-1/3 w-1/3 border-x border-white/60" />
        <div className="absolute inset-x-0 top-1/3 h-1/3 border-y border-white/60" />
      </div>
      {loading ? (
        <LoaderCircle aria-hidden size={32} className="absolute inset-0 m-auto animate-spin text-muted" />
      ) : (
        <span className="pointer-events-none absolute bottom-2.5 left-2.5 inline-flex items-center gap-1 rounded-sm bg-black/65 px-2 py-1 text-xs font-semibold text-white">
          <Move aria-hidden size={12} />
          {tr("Deplacer")}
        </span>
      )}
    </div>
  );
}
