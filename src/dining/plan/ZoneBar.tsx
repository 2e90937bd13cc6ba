import type { ReactNode } from "react";
import { tr } from "@/i18n";
import type { FloorZone } from "@/tables/store/floorData";
import { SegmentButton, SegmentedControl } from "@/ui/kit";

export interface ZoneBarProps {
  zones: readonly FloorZone[];
  activeZoneId: string | null;
  /** Null for the whole plan. */
  onChoose: (zoneId: string | null) => void;
  toolsOf?: (zone: FloorZone) => ReactNode;
  /** At the end of the bar. */
  children?: ReactNode;
}

/** The parts of a room that have a name of their own. */
export function ZoneBar({ zones, activeZoneId, onChoose, toolsOf, children }: ZoneBarProps) {
  return (
    <SegmentedControl role="group" aria-label={tr("Zones")} className="min-w-0 shrink-0">
      <SegmentButton active={activeZoneId === null} onClick={() => onChoose(null)} className="h-11 px-4 text-sm">
        {tr("Plan complet")}
      </SegmentButton>
      {zones.map((zone) => (
        <span key={zone.id} className="flex shrink-0 items-center">
          <SegmentButton
            active={zone.id === activeZoneId}
            onClick={() => onChoose(zone.id)}
            className="h-11 px-4 text-sm"
          >
            {zone.name}
          </SegmentButton>
          {toolsOf?.(zone)}
        </span>
      ))}
      {children}
    </SegmentedControl>
  );
}
