import { businessStore } from "@/core/business/businessStore";

/** All tills of the restaurant have one plan, and see how its tables stand. */
export const isSharedFloorPlan = (): boolean => businessStore.getState().features.sharedFloorPlan;
