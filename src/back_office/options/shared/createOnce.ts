import { useRef } from "react";
import { useSentOnce } from "@/back_office/shared/useSentOnce";
import { knowsAdditions } from "@/core/http/additions";
import { sendKeyed } from "@/core/http/writeOnce";

interface Named {
  name: string;
}

/** Creates a record of one form, once. At a plain server it is the one of its name that `list` did not have before. */
export function useCreateOnce(
  path: string,
  list: () => Promise<Array<Named & { id: string }>>,
): (body: Named) => Promise<unknown> {
  const before = useRef<ReadonlySet<string>>(undefined);

  return useSentOnce(
    async (body: Named, key) => {
      before.current = undefined;
      if (!knowsAdditions()) before.current = new Set((await list()).map(({ id }) => id));
      return sendKeyed("post", path, body, key);
    },
    async (body) =>
      before.current && (await list()).find(({ id, name }) => name === body.name && !before.current?.has(id)),
  );
}
