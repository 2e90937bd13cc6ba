import { type FocusEvent, useEffect, useState } from "react";
import { keepAim } from "@/ui/keyboard";
import type { AddressSuggestion, SuggestAddress } from "../client/customerApiClient";

/** What is shorter could be any address. */
const MIN_LENGTH = 3;
const TYPING_PAUSE_MS = 300;

/** Whoever leaves the address for the next field types there: suggestions that come late would take it away. */
export const isNextField = ({ relatedTarget }: FocusEvent): boolean => relatedTarget instanceof HTMLInputElement;

/** Addresses that begin like what is being typed; none without somebody to ask. */
export function useAddressSuggestions(address: string, suggest: SuggestAddress | undefined) {
  const [suggestions, setSuggestions] = useState<AddressSuggestion[]>([]);
  const wanted = address.trim();

  useEffect(() => {
    if (!suggest || wanted.length < MIN_LENGTH) return;
    let isOver = false;
    const timer = setTimeout(async () => {
      const found = await suggest(wanted);
      if (isOver) return;
      // They come over the next field, which may be aimed at: another address would be picked there.
      keepAim(document.body);
      setSuggestions(found);
    }, TYPING_PAUSE_MS);

    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [suggest, wanted]);

  return { suggestions: wanted.length < MIN_LENGTH ? [] : suggestions, clearSuggestions: () => setSuggestions([]) };
}
