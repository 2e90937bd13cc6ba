import { useState } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { textFinder } from "@/core/lib/text";
import { toast } from "@/core/notify/notifStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { getPresetRange } from "@/core/time";
import { tr } from "@/i18n";
import { useNow } from "@/ui/date/useNow";
import { useLoaded } from "@/ui/page/useLoaded";
import { fetchOperationalStats } from "../stats/data/statsService";
import { salesByMember } from "./people";
import { fetchEmployees } from "./teamService";

const NO_SALES = salesByMember([]);

/** The staff, what they sold today, and a search among them. */
export function useEmployees() {
  const timeZone = useStore(businessStore, (state) => state.timeZone);
  const dayStart = useStore(businessStore, (state) => state.dayStartMinutes);
  const [search, setSearch] = useState("");
  const list = useLoaded("employees", async () => {
    try {
      return await fetchEmployees();
    } catch (error) {
      toast(tr("Erreur de chargement des employés"), "error");
      throw error;
    }
  });
  const [today] = getPresetRange("today", useNow("server", 60_000), timeZone, dayStart);
  const maySeeSales = usePermissions().can("access_stats");
  // People are there without their figures too.
  const sales = useLoaded(`${today} ${maySeeSales}`, async () =>
    maySeeSales ? salesByMember((await fetchOperationalStats(today, today)).byEmployee) : NO_SALES,
  );
  const isFound = textFinder(search.trim());

  return {
    employees: list.value,
    visible: list.value?.filter(({ name, email }) => isFound(`${name ?? ""} ${email}`)),
    error: list.error,
    loading: list.isLoading,
    load: list.reload,
    sales: sales.value ?? NO_SALES,
    search,
    setSearch,
  };
}
