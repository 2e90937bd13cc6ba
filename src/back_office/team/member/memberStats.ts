import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { businessDayBounds } from "@/core/time";
import { useLoaded } from "@/ui/page/useLoaded";
import { fetchMemberActivity } from "../teamService";

/** What a member did on these business days: a sale at one in the night belongs to the evening before. */
export function useMemberActivity(memberId: string, from: string, to: string) {
  const timeZone = useStore(businessStore, (state) => state.timeZone);
  const dayStart = useStore(businessStore, (state) => state.dayStartMinutes);
  const { value, error, reload } = useLoaded(`${memberId} ${from} ${to} ${dayStart}`, async () => {
    const { start, end } = businessDayBounds(from, to, timeZone, dayStart);

    try {
      return await fetchMemberActivity(memberId, start.toISOString(), end.toISOString());
    } catch (failure) {
      reportError("team:memberActivity", failure);
      throw failure;
    }
  });

  return { data: value, failed: Boolean(error), reload };
}
