/** The largest side of the crop frame. */
export const CROP_VIEWPORT_PX = 320;

export interface Size {
  width: number;
  height: number;
}

export interface Offset {
  x: number;
  y: number;
}

export interface CropGeometry {
  /** The picture as shown, in pixels of the screen. */
  width: number;
  height: number;
  /** How far its centre can leave the frame's centre while it still covers the frame. */
  maxX: number;
  maxY: number;
}

export function cropGeometry(viewport: number, natural: Size, zoom: number): CropGeometry {
  const scale = Math.max(viewport / natural.width, viewport / natural.height) * zoom;
  const width = natural.width * scale;
  const height = natural.height * scale;
  return { width, height, maxX: Math.max(0, (width - viewport) / 2), maxY: Math.max(0, (height - viewport) / 2) };
}

const clamp = (value: number, limit: number) => Math.min(limit, Math.max(-limit, value));

export const clampOffset = (offset: Offset, { maxX, maxY }: CropGeometry): Offset => ({
  x: clamp(offset.x, maxX),
  y: clamp(offset.y, maxY),
});

/** Where the picture's top left corner stands in the frame. */
export const pictureCorner = (viewport: number, { width, height }: CropGeometry, offset: Offset): Offset => ({
  x: (viewport - width) / 2 + offset.x,
  y: (viewport - height) / 2 + offset.y,
});
