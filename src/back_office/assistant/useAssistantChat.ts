/*
 * Runs the assistant chat of one panel: it keeps the messages shown, posts each question, and adds
 * either the answer or a toast. A question goes into the list before the request starts and is
 * taken out again if the request fails. The conversation id comes from the last reply and goes out
 * with the next question, which is how the server can tie them together. Values that must be
 * current between renders live in refs, and what the panel draws lives in state.
 */
import { useRef, useState } from "react";
import { getClient } from "@/core/http/client";
import { failedAnswer } from "@/core/http/failures";
import { asText } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import type { ProposedAction } from "./proposedActions";

export interface AssistantChatMessage {
  id: number;
  role: "user" | "assistant";
  content: string;
  proposedActions?: readonly ProposedAction[];
}

interface AssistantChatReply {
  conversationId: string;
  answer: string;
  proposedActions?: ProposedAction[];
}

/** A language model takes its time: given up after the usual ten seconds, its question would pass for a dead server. */
const ANSWER_MS = 40_000;

function failureText(error: unknown): string {
  const { status, body } = failedAnswer(error);
  // The texts for 429 and 503 win over whatever the server wrote. For another status its own
  // message is shown if it has one, and without a status the general text is used.
  if (status === 429) return tr("Trop de questions posees a l'assistant IA. Reessayez dans quelques minutes.");
  if (status === 503) return tr("Assistant IA indisponible pour le moment. Reessayez plus tard.");
  return (status && asText(body.message)) || tr("Erreur assistant IA");
}

/** A conversation, for as long as its panel is open. One question at a time. */
export function useAssistantChat() {
  const [messages, setMessages] = useState<readonly AssistantChatMessage[]>([]);
  const [isLoading, setLoading] = useState(false);
  const conversationId = useRef<string>(undefined);
  // A ref and not state, because a second call made before the next render would still read the
  // old `isLoading` and send twice.
  const isAsking = useRef(false);
  const lastId = useRef(0);

  const sendMessage = async (text: string, pageContext: string) => {
    const message = text.trim();
    if (!message || isAsking.current) return;

    isAsking.current = true;
    setLoading(true);
    const question: AssistantChatMessage = { id: ++lastId.current, role: "user", content: message };
    setMessages((said) => [...said, question]);

    try {
      const { data } = await getClient().post<AssistantChatReply>(
        "/api/admin/assistant/chat",
        { message, ...(conversationId.current ? { conversationId: conversationId.current } : {}), pageContext },
        { timeout: ANSWER_MS },
      );

      conversationId.current = data.conversationId;
      const actions = data.proposedActions ?? [];
      const answer: AssistantChatMessage = {
        id: ++lastId.current,
        role: "assistant",
        content: data.answer,
        ...(actions.length > 0 ? { proposedActions: actions } : {}),
      };

      setMessages((said) => [...said, answer]);
    } catch (error) {
      // Removed by id and not by position, so the rest of the list stays as it is.
      setMessages((said) => said.filter(({ id }) => id !== question.id));
      toast(failureText(error), "error");
    }

    isAsking.current = false;
    setLoading(false);
  };

  return {
    messages,
    isLoading,
    sendMessage,
    resetConversation: () => {
      conversationId.current = undefined;
      setMessages([]);
    },
  };
}
