import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { storage } from "@/core/lib/storage";
import { readSalesRules, type SalesRules } from "./salesRules";

interface SalesRulesState {
  rules: SalesRules;
  load: () => Promise<void>;
  /** Holds at once; false when the server did not take it and the former rules are back. */
  update: (changes: Partial<SalesRules>) => Promise<boolean>;
}

const KEY = "caisse_sales_rules";
const URL = "/api/admin/settings/sales-rules";

/** How this restaurant sells, at every till. The last rules received hold while the server is out of reach. */
export const salesRulesStore = createStore<SalesRulesState>()((set, get) => {
  /** What the server holds, as far as this till knows. */
  let confirmed = readSalesRules(storage.getJson(KEY));
  const receive = (body: unknown) => {
    const rules = readSalesRules(body);
    confirmed = rules;
    storage.setJson(KEY, rules);
    set({ rules });
  };
  return {
    rules: confirmed,

    load: async () => {
      try {
        receive((await getClient().get(URL)).data);
      } catch (error) {
        reportError("salesRules:load", error);
      }
    },

    update: async (changes) => {
      const wanted = { ...get().rules, ...changes };
      set({ rules: wanted });
      try {
        receive((await getClient().put(URL, wanted)).data);
        return true;
      } catch (error) {
        // Not what stood here before: that may be another change, which was refused as well.
        set({ rules: confirmed });
        reportError("salesRules:update", error);
        return false;
      }
    },
  };
});
