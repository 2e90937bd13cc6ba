import { startFollowingSeatedGuests } from "@/dining/plan/seatedGuests";
import { startTellingPrices } from "@/dining/shared/tellPrices";
import { startTellingTables } from "@/tables/otherTills/tellTables";
import { startHandoffTrace } from "@/tables/sync/handoffTrace";

/** What a signed-in till does beside its screens: `startInBackground` fetches it after the first of them. */
export { startTableStatusSync } from "@/tables/sync/tableStatusSync";
export { openRealtimeChannel } from "./channel";

/** Also while nobody is at the till: what was keyed just before it was locked, another one may need. */
export function startTellingOfTables(): () => void {
  const stops = [startHandoffTrace(), startTellingTables(), startFollowingSeatedGuests(), startTellingPrices()];

  return () => {
    for (const stop of stops) stop();
  };
}
