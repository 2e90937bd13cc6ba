import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { asRecord } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { persistOverview } from "@/tables/store/tableStorage";
import { tableAccess, tableStore } from "@/tables/store/tableStore";
import { type FloorEditActions, floorEditActions } from "./editActions";
import { type FloorChange, overviewBackgroundOf } from "./floorFromServer";
import { isSharedFloorPlan } from "./isSharedFloorPlan";
import { SharedPlan } from "./sharedPlan";

interface FloorActions extends FloorEditActions {
  setOverviewBackground: (url: string | undefined) => void;
  loadFloorPlanFromBackend: () => Promise<void>;
  applyFloorRoomEvent: (kind: FloorChange, payload: unknown) => void;
  applyFloorTableEvent: (kind: FloorChange, payload: unknown) => void;
  applyFloorDecorEvent: (kind: FloorChange, payload: unknown) => void;
  applyFloorOverviewEvent: (payload: unknown) => void;
}

function setOverview(url: string | undefined): void {
  if (!persistOverview(url))
    reportError("tableStore:writeOverviewBackground", new Error("The overview image could not be stored"));
  tableStore.setState({ overviewBackgroundUrl: url });
}

const plan = new SharedPlan(tableAccess, setOverview);

/**
 * What changes the rooms, tables and decor of `tableStore`: the editor, and the news of the other tills. Apart from the
 * store, because a register that sells needs none of it.
 */
export const floorPlan: FloorActions = {
  ...floorEditActions(tableAccess, plan.sync, isSharedFloorPlan),

  setOverviewBackground: (url) => {
    setOverview(url);
    if (!isSharedFloorPlan()) return;
    void getClient()
      .put("/api/admin/floor/overview", { backgroundImage: url ?? null })
      .catch((error: unknown) => {
        reportError("tableStore:setOverviewBackground", error);
        toast(apiErrorMessage(error, tr("Le plan de salle n'a pas été enregistré sur le serveur.")), "error");
      });
  },

  loadFloorPlanFromBackend: () => plan.load(),

  applyFloorRoomEvent: (kind, payload) => plan.hear("rooms", kind, asRecord(payload)),
  applyFloorTableEvent: (kind, payload) => plan.hear("tables", kind, asRecord(payload)),
  applyFloorDecorEvent: (kind, payload) => plan.hear("decor", kind, asRecord(payload)),
  applyFloorOverviewEvent: (payload) => {
    if (isSharedFloorPlan()) setOverview(overviewBackgroundOf(payload));
  },
};
