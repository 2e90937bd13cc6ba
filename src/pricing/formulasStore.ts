/*
 * Holds the formulas of the till, starting from the list last stored on the device and replacing
 * it with what the server sends. Polling loads at once, then every minute and whenever the menu
 * refresh tick changes.
 */
import { createStore } from "zustand/vanilla";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { asList, asRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { createQuestions } from "@/core/session/questions";
import type { Formula } from "./formulaEngine";
import { parseFormula } from "./parseFormula";

interface FormulasState {
  formulas: Formula[];
  load: () => Promise<void>;
}

const POLL_INTERVAL_MS = 60_000;

/** A till that starts without its server would charge the dishes of a deal one by one. */
const CACHE_KEY = "caisse_formulas_cache";

const parseFormulas = (list: unknown): Formula[] =>
  asList(list)
    .map(parseFormula)
    .filter((formula) => formula !== null);

const ask = createQuestions();

export const formulasStore = createStore<FormulasState>()((set) => ({
  formulas: parseFormulas(storage.getJson(CACHE_KEY)),
  load: async () => {
    const isNews = ask();

    try {
      const { data } = await getClient().get("/api/admin/formulas");
      // An answer that isNews() turns down touches neither the list nor the cache.
      if (!isNews()) return;

      const list = asRecord(data).data;
      set({ formulas: parseFormulas(list) });
      // The list is stored as it came and parsed again at the next start, so cached formulas pass
      // the same checks as fresh ones.
      storage.setJson(CACHE_KEY, asList(list));
    } catch (error) {
      // The formulas already held stay in use after a failure.
      reportError("formulas:load", error);
    }
  },
}));

let polling: ReturnType<typeof setInterval> | undefined;

/** Keeps the formulas fresh until the function it gives back is called. Starting twice polls once. */
export function startFormulasPolling(): () => void {
  const load = () => void formulasStore.getState().load();
  load();
  polling ??= setInterval(load, POLL_INTERVAL_MS);
  const stopListening = ConnectionStore.subscribe((state, previous) => {
    // The listener also hears other changes of the connection state, and those must not cause a
    // request.
    if (state.menuRefreshTick !== previous.menuRefreshTick) load();
  });

  return () => {
    stopListening();
    clearInterval(polling);
    polling = undefined;
  };
}
