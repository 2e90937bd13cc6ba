import { useState } from "react";
import type { FloorRoom, FloorZone } from "@/tables/store/floorData";

/** The part of the room that is looked at. Whoever comes to another room, or back to this one, sees the whole of it. */
export function useActiveZone(
  room: FloorRoom | undefined,
): [zone: FloorZone | null, show: (zoneId: string | null) => void] {
  const [roomId, setRoomId] = useState(room?.id);
  const [zoneId, setZoneId] = useState<string | null>(null);

  if (roomId !== room?.id) {
    setRoomId(room?.id);
    setZoneId(null);
  }

  return [room?.zones?.find(({ id }) => id === zoneId) ?? null, setZoneId];
}
