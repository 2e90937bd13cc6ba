/*
 * Opens the store's collection of assistant conversations, with the member's id as each one's
 * state.
 */
import type { Store } from "../kernel/store";
import type { Said } from "./languageModel";

interface Conversation {
  id: string;
  memberId: string;
  said: Said[];
  createdAt: string;
}

export const conversationsIn = (store: Store) =>
  store.kind<Conversation>("assistant-conversation", { state: ({ memberId }) => memberId });
