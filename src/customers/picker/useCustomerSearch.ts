import { useEffect, useRef, useState } from "react";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { useCustomerApiClient } from "../client/customerApiClient";
import { searchCustomers } from "../customerService";
import { customerTranslate } from "../i18n";
import type { Customer } from "../records";

const TYPING_PAUSE_MS = 300;

interface SearchState {
  results: Customer[];
  isSearching: boolean;
  /** A search has ended since the text was last empty. */
  hasSearched: boolean;
  error: string | null;
}

const NOTHING: SearchState = { results: [], isSearching: false, hasSearched: false, error: null };

/** The customers that match what is being typed, once the typing pauses. */
export function useCustomerSearch(text: string) {
  const client = useCustomerApiClient();
  const [state, setState] = useState(NOTHING);
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined);
  const latest = useRef(0);
  const wanted = text.trim();

  const search = async () => {
    clearTimeout(pause.current);
    if (!wanted) return;

    const id = (latest.current += 1);
    setState((current) => ({ ...current, isSearching: true, error: null }));
    const found = await searchCustomers(client, wanted).then(
      (results) => ({ results, error: null }),
      () => ({ results: [], error: customerTranslate("Recherche client indisponible") }),
    );

    // The answer to an earlier text may come after that of a later one.
    if (id === latest.current) setState({ ...found, isSearching: false, hasSearched: true });
  };

  const searchRef = useRef(search);
  useEffect(() => {
    searchRef.current = search;
  });

  useEffect(() => {
    if (!wanted) return;
    pause.current = setTimeout(() => void searchRef.current(), TYPING_PAUSE_MS);
    return () => clearTimeout(pause.current);
  }, [wanted]);

  // The server is back: "unavailable" would stand there until somebody types on.
  const hasFailed = state.error !== null;
  useEffect(
    () =>
      hasFailed
        ? ConnectionStore.subscribe((now, before) => {
            if (now.retryTick !== before.retryTick) void searchRef.current();
          })
        : undefined,
    [hasFailed],
  );

  useEffect(
    () => () => {
      latest.current += 1;
    },
    [],
  );

  /** For when the text becomes empty. */
  const clear = () => {
    latest.current += 1;
    setState(NOTHING);
  };

  return { ...state, searchNow: search, clear };
}
