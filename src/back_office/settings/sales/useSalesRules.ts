import { useStore } from "zustand";
import { authStore } from "@/core/session/authStore";
import type { SalesRules } from "@/pricing/salesRules/salesRules";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { sayNotSaved } from "./useBusinessFeatures";

const EDITORS: readonly string[] = ["ADMIN", "MANAGER", "SUPER_ADMIN"];

/** The rules of selling. Others than owner and managers see them as they stand. */
export function useSalesRules() {
  const rules = useStore(salesRulesStore, (state) => state.rules);
  const role = useStore(authStore, (state) => state.user?.role);
  const canEdit = role !== undefined && EDITORS.includes(role);

  const update = async (changes: Partial<SalesRules>) => {
    if (canEdit && !(await salesRulesStore.getState().update(changes))) sayNotSaved();
  };

  return { rules, canEdit, update: (changes: Partial<SalesRules>) => void update(changes) };
}

export type SalesRulesDraft = ReturnType<typeof useSalesRules>;
