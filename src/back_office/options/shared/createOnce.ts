import { useRef } from "react";
import { writeOnce } from "@/core/http/writeOnce";
import { uuid } from "@/core/lib/ids";

/**
 * Creates a record of one form. The same again, however late, is the same record: its answer may have been lost. Whoever
 * changed something in between sees in the list what came of the first try.
 */
export function useCreateOnce(path: string): (body: object) => Promise<unknown> {
  const last = useRef({ written: "", key: "" });
  return async (body) => {
    const written = JSON.stringify(body);
    if (last.current.written !== written) last.current = { written, key: uuid() };
    const answer = await writeOnce("post", path, body, last.current.key);
    last.current = { written: "", key: "" };
    return answer;
  };
}
