import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import type { CustomerStatsData, PostalCodeZone } from "../data/statsService";
import { CATCHMENT_MAP, type Disc, placeZones } from "./catchmentGeometry";
import { formatKm } from "./segments";

interface CatchmentMapProps {
  origin: { lat: number; lng: number };
  zones: readonly PostalCodeZone[];
  reach: CustomerStatsData["reach"];
  selected: string;
  onSelect: (code: string) => void;
}

/** The restaurant's own mark lies over the customers who live beside it: their number stands below. */
const MARKER = 13;

export function CatchmentMap({ origin, zones, reach, selected, onSelect }: CatchmentMapProps) {
  const { width, height, x, y, radius } = CATCHMENT_MAP;
  const { rings, discs } = placeZones(origin, zones);

  const labelY = (disc: Disc) => {
    const isUnderMarker = Math.hypot(disc.x - x, disc.y - y) < MARKER;
    return isUnderMarker ? disc.y + Math.max(disc.radius - 7, MARKER + 6) : disc.y;
  };

  return (
    <div className="relative flex min-w-0 flex-col max-sm:flex-col-reverse">
      <svg
        viewBox={`0 0 ${width} ${height}`}
        role="group"
        aria-label={tr("Carte de la zone de chalandise")}
        className="w-full rounded-md bg-surface-2"
      >
        {rings.map((km, index) => {
          const ring = (radius * (index + 1)) / 3;

          return (
            <g key={km}>
              <circle cx={x} cy={y} r={ring} fill="none" strokeDasharray="4 5" className="stroke-light/60" />
              <text x={x + 6} y={y - ring + 15} className="fill-muted text-[13px]">
                {formatKm(km)} km
              </text>
            </g>
          );
        })}
        {discs.map((disc) => (
          <g
            key={disc.code}
            role="button"
            tabIndex={0}
            aria-label={tr("Code postal {{code}}", { code: disc.code })}
            aria-pressed={disc.code === selected}
            onClick={() => onSelect(disc.code)}
            onKeyDown={({ key }) => (key === "Enter" || key === " ") && onSelect(disc.code)}
            className="focus-halo cursor-pointer"
          >
            <circle
              cx={disc.x}
              cy={disc.y}
              r={disc.radius}
              strokeWidth={disc.code === selected ? 3 : 1}
              className={cn("fill-action stroke-surface", disc.code !== selected && "[fill-opacity:0.4]")}
            />
            <text
              x={disc.x}
              y={labelY(disc)}
              textAnchor="middle"
              dominantBaseline="central"
              className={cn(
                "pointer-events-none text-[13px] font-bold",
                disc.code === selected ? "fill-action-foreground" : "fill-main",
              )}
            >
              {disc.code.slice(-2)}
            </text>
          </g>
        ))}
        <circle cx={x} cy={y} r="12" fill="none" strokeWidth="2" className="stroke-main" />
        <circle cx={x} cy={y} r="6" className="fill-main" />
      </svg>
      {reach && (
        <div className="rounded-md border border-border bg-surface/95 px-3 py-2 text-xs text-muted max-sm:mb-2 sm:absolute sm:start-3 sm:top-3">
          <p>
            {tr("À moins de")} {formatKm(reach.nearKm)} km
          </p>
          <p className="font-display text-2xl font-bold text-main">{reach.nearShare} %</p>
          <p>
            {tr("des clients")}
            {reach.medianKm !== null && tr(" · distance médiane {{p0}} km", { p0: formatKm(reach.medianKm) })}
          </p>
        </div>
      )}
    </div>
  );
}
