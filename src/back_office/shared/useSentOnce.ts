import { useRef } from "react";
import { knowsAdditions } from "@/core/http/additions";
import { doOnce, OutcomeUnknown } from "@/core/http/doOnce";
import { mayHaveBeenDone } from "@/core/http/failures";
import { uuid } from "@/core/lib/ids";
import { toast } from "@/core/notify/notifStore";

/**
 * Sends what a form holds under one key for as long as it is unanswered. The same again, however late, is the same
 * write: its answer may have been lost. Whoever changed something in between sees in the list what came of the first
 * try. A plain server knows no key: `read` looks there for what the write has made. Without one, the person is told to
 * look.
 */
export function useSentOnce<Body, Answer>(
  send: (body: Body, key: string) => Promise<Answer>,
  read?: (body: Body) => Promise<Answer | undefined>,
): (body: Body) => Promise<Answer> {
  const last = useRef({ written: "", key: "", isUnanswered: false });

  return async (body) => {
    const written = JSON.stringify(body);
    if (last.current.written !== written) last.current = { written, key: uuid(), isUnanswered: false };
    const attempt = last.current;

    try {
      const answer = await doOnce(
        () => send(body, attempt.key),
        read && { read: () => read(body), isResumed: attempt.isUnanswered },
      );

      attempt.written = "";
      return answer;
    } catch (error) {
      attempt.isUnanswered ||= mayHaveBeenDone(error);
      if (!read && !knowsAdditions() && mayHaveBeenDone(error)) toast(new OutcomeUnknown().message, "warning");
      throw error;
    }
  };
}
