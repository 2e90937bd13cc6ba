import { ViewportPortal } from "@xyflow/react";
import type { Point } from "@/tables/floor/geometry";

/** The wall as far as it is drawn, and where its next part would run. */
export function WallDrawingOverlay({ points, end }: { points: readonly Point[]; end: Point | null }) {
  const last = points.at(-1);
  if (!last) return null;

  return (
    <ViewportPortal>
      <svg className="pointer-events-none absolute start-0 top-0 z-10 size-px overflow-visible stroke-action">
        <polyline
          points={points.map(({ x, y }) => `${x},${y}`).join(" ")}
          fill="none"
          strokeWidth={4}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
        {end && <line x1={last.x} y1={last.y} x2={end.x} y2={end.y} strokeWidth={2} strokeDasharray="6 4" />}
        {points.map(({ x, y }, index) => (
          // The same place may be touched twice.
          <circle key={index} cx={x} cy={y} r={5} className="fill-action" />
        ))}
      </svg>
    </ViewportPortal>
  );
}
