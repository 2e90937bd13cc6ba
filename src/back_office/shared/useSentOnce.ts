import { useRef } from "react";
import { uuid } from "@/core/lib/ids";

/**
 * Sends what a form holds under one key for as long as it is unanswered. The same again, however late, is the same
 * write: its answer may have been lost. Whoever changed something in between sees in the list what came of the first try.
 */
export function useSentOnce<Body, Answer>(send: (body: Body, key: string) => Promise<Answer>): (body: Body) => Promise<Answer> {
  const last = useRef({ written: "", key: "" });
  return async (body) => {
    const written = JSON.stringify(body);
    if (last.current.written !== written) last.current = { written, key: uuid() };
    const answer = await send(body, last.current.key);
    last.current = { written: "", key: "" };
    return answer;
  };
}
