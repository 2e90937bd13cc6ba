import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { asList, asRecord } from "@/core/lib/json";
import type { Formula } from "../pricing/formulas";
import { parseFormula } from "./parseFormula";

interface FormulasState {
  formulas: Formula[];
  load: () => Promise<void>;
}

const POLL_INTERVAL_MS = 60_000;

export const formulasStore = createStore<FormulasState>()((set) => ({
  formulas: [],
  load: async () => {
    try {
      const { data } = await getClient().get("/api/admin/formulas");
      set({ formulas: asList(asRecord(data).data).map(parseFormula).filter((formula) => formula !== null) });
    } catch (error) {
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
  return () => {
    clearInterval(polling);
    polling = undefined;
  };
}
