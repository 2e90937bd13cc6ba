import { useRef } from "react";
import { knowsAdditions } from "@/core/http/additions";
import { doOnce, OutcomeUnknown } from "@/core/http/doOnce";
import { mayHaveBeenDone } from "@/core/http/failures";
import { uuid } from "@/core/lib/ids";
import { toast } from "@/core/notify/notifStore";

/** Where a plain server lists what the form has made. */
interface Listing<Body, Listed> {
  list: () => Promise<Listed[]>;
  isIt: (body: Body, record: Listed) => boolean;
}

interface Attempt {
  written: string;
  key: string;
  isUnanswered: boolean;
  /** The ids that a plain server listed just before it: those records are somebody else's. */
  before?: readonly string[];
}

/**
 * Sends what a form holds under one key for as long as it is unanswered. The same again, however late, is the same
 * write: its answer may have been lost. Whoever changed something in between sees in the list what came of the first
 * try. A plain server knows no key: what the write has made is the new record in its list. Without a list, the person
 * is told to look.
 */
export function useSentOnce<Body, Answer, Listed extends Answer & { id: string }>(
  send: (body: Body, key: string) => Promise<Answer>,
  listing?: Listing<Body, Listed>,
): (body: Body) => Promise<Answer> {
  const last = useRef<Attempt>({ written: "", key: "", isUnanswered: false });

  return async (body) => {
    const written = JSON.stringify(body);
    if (last.current.written !== written) last.current = { written, key: uuid(), isUnanswered: false };
    const attempt = last.current;

    const sendAttempt = async () => {
      if (listing && !knowsAdditions()) attempt.before = (await listing.list()).map(({ id }) => id);
      return send(body, attempt.key);
    };

    const find = async ({ list, isIt }: Listing<Body, Listed>) =>
      attempt.before && (await list()).find((record) => isIt(body, record) && !attempt.before?.includes(record.id));

    try {
      const answer = await doOnce<Answer>(
        sendAttempt,
        listing && { read: () => find(listing), isResumed: attempt.isUnanswered },
      );

      attempt.written = "";
      return answer;
    } catch (error) {
      attempt.isUnanswered ||= mayHaveBeenDone(error);
      if (!listing && !knowsAdditions() && mayHaveBeenDone(error)) toast(new OutcomeUnknown().message, "warning");
      throw error;
    }
  };
}
