/*
 * Draws one slide as a muted video or a picture. In whole mode it measures the media once its size
 * is known and fits the box to that ratio, so that rounded corners and shadow follow the picture
 * and not the empty space around it.
 */
import { type CSSProperties, type SyntheticEvent, useState } from "react";
import { cn } from "@/ui/kit";
import type { AttractSlide } from "./attractContent";

interface SlideMediaProps {
  slide: AttractSlide;
  className?: string;
  /** Shown whole, as large as the surrounding size container allows, with the corners of the picture itself. */
  whole?: boolean;
  loop?: boolean;
  onEnded?: () => void;
  onError?: () => void;
}

/**
 * Falls back to a square when a side is 0, which would otherwise give NaN, 0 or Infinity as a
 * ratio.
 */
function ratioOf({ currentTarget: media }: SyntheticEvent<HTMLImageElement | HTMLVideoElement>): number {
  const [width, height] =
    media instanceof HTMLVideoElement
      ? [media.videoWidth, media.videoHeight]
      : [media.naturalWidth, media.naturalHeight];

  return width > 0 && height > 0 ? width / height : 1;
}

export function SlideMedia({ slide, className, whole = false, loop = false, onEnded, onError }: SlideMediaProps) {
  const [ratio, setRatio] = useState<number>();
  // The width is the smaller of the container's width and the width that fills its height. A ratio
  // of 2 in a box of 800 by 300 gives min(800, 600), so 600 by 300. Until measured, the element is
  // hidden but still mounted, because it has to load to be measured.
  const style: CSSProperties | undefined = whole
    ? { aspectRatio: ratio, width: ratio && `min(100cqw, ${100 * ratio}cqh)`, visibility: ratio ? undefined : "hidden" }
    : undefined;
  const shared = {
    src: slide.src,
    style,
    onError,
    className: cn(whole && "absolute inset-0 m-auto rounded-xl object-contain shadow-float", className),
  };
  const measure = (event: SyntheticEvent<HTMLImageElement | HTMLVideoElement>) => setRatio(ratioOf(event));

  return slide.kind === "video" ? (
    // A silent film behind a welcome has nothing to caption.
    <video {...shared} autoPlay muted playsInline loop={loop} onEnded={onEnded} onLoadedMetadata={measure} />
  ) : (
    <img {...shared} alt="" draggable={false} onLoad={measure} />
  );
}
