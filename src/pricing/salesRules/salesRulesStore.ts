import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { withStart } from "@/core/lib/edits";
import { storage } from "@/core/lib/storage";
import { onRestaurantReload } from "@/core/session/restaurantSession";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import { readSalesRules, type SalesRules } from "./salesRules";

interface SalesRulesState {
  rules: SalesRules;
  load: () => Promise<void>;
  /** What the server says that holds now. */
  receive: (rules: unknown) => void;
  /** Holds at once; false when the server did not take it and what it has holds again. */
  update: (changes: Partial<SalesRules>) => Promise<boolean>;
}

const KEY = "caisse_sales_rules";
const URL = "/api/admin/settings/sales-rules";

/** How this restaurant sells, at every till. The last rules received hold while the server is out of reach. */
export const salesRulesStore = createStore<SalesRulesState>()((set) => {
  /** What the server holds, as far as this till knows. */
  let confirmed = readSalesRules(storage.getJson(KEY));
  let unsent: ReadonlyArray<Partial<SalesRules>> = [];
  let last: Promise<unknown> = Promise.resolve();
  const show = () => set({ rules: Object.assign({}, confirmed, ...unsent) as SalesRules });

  const receive = (rules: unknown) => {
    confirmed = readSalesRules(rules);
    storage.setJson(KEY, confirmed);
    show();
  };

  onRestaurantReload(() => {
    confirmed = readSalesRules(storage.getJson(KEY));
    unsent = [];
    show();
  });

  const send = async (changes: Partial<SalesRules>, isHere: () => boolean): Promise<boolean> => {
    if (!isHere()) return false;

    try {
      // Read days ago, the others may have been changed at another till since: a plain server takes them whole.
      const now = readSalesRules((await getClient().get(URL)).data);
      if (!isHere()) return false;

      const { data } = await getClient().put(URL, withStart({ ...now, ...changes }, now));
      unsent = unsent.filter((other) => other !== changes);
      if (isHere()) receive(data);
      return true;
    } catch (error) {
      reportError("salesRules:update", error);
      unsent = unsent.filter((other) => other !== changes);
      show();
      return false;
    }
  };

  return {
    rules: confirmed,
    receive,

    load: async () => {
      const isHere = sameRestaurant();

      try {
        const { data } = await getClient().get(URL);
        if (isHere()) receive(data);
      } catch (error) {
        reportError("salesRules:load", error);
      }
    },

    /** One at a time, each laid over what the one before has left. */
    update: (changes) => {
      unsent = [...unsent, changes];
      show();
      const isHere = sameRestaurant();
      const mine = last.then(() => send(changes, isHere));
      last = mine;
      return mine;
    },
  };
});
