import { useCallback } from "react";
import { uuid } from "@/core/lib/ids";
import { tr } from "@/i18n";
import { floorPlan } from "@/tables/floor/floorPlan";
import { defaultZoneRect, roomSize } from "@/tables/floor/geometry";
import type { FloorRoom, FloorZone } from "@/tables/store/floorData";
import { tableStore } from "@/tables/store/tableStore";
import type { Confirm, Prompt } from "@/ui/dialogs";

const MAX_NAME = 40;

/** The zones of a room: drawn, named, moved and removed. */
export function useZones(room: FloorRoom | undefined, prompt: Prompt, confirm: Confirm) {
  const roomId = room?.id;
  const change = useCallback(
    (update: (zones: readonly FloorZone[]) => FloorZone[]) => {
      const current = tableStore.getState().rooms.find(({ id }) => id === roomId);
      if (current) floorPlan.updateRoom(current.id, { zones: update(current.zones ?? []) });
    },
    [roomId],
  );

  const askName = async (title: string, defaultValue: string) => {
    const values = await prompt(title, [
      { key: "name", label: tr("Nom de la zone"), placeholder: tr("Terrasse, Lounge…"), defaultValue },
    ]);

    return values?.name?.trim().slice(0, MAX_NAME) || null;
  };

  return {
    changeZone: useCallback(
      (zone: FloorZone) => change((zones) => zones.map((each) => (each.id === zone.id ? zone : each))),
      [change],
    ),
    addZone: async () => {
      const count = room?.zones?.length ?? 0;
      const name = await askName(tr("Nouvelle zone"), `Zone ${count + 1}`);
      if (name) change((zones) => [...zones, defaultZoneRect(uuid(), name, roomSize(room), zones.length)]);
    },
    renameZone: async (zone: FloorZone) => {
      const name = await askName(tr("Renommer la zone"), zone.name);
      if (name) change((zones) => zones.map((each) => (each.id === zone.id ? { ...each, name } : each)));
    },
    removeZone: async (zone: FloorZone) => {
      const message = tr("Supprimer la zone {{p0}} ? Les tables restent sur le plan complet.", { p0: zone.name });
      if (await confirm(tr("Supprimer la zone"), message, "danger"))
        change((zones) => zones.filter(({ id }) => id !== zone.id));
    },
  };
}
