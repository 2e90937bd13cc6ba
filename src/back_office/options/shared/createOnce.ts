import { useSentOnce } from "@/back_office/shared/useSentOnce";
import { sendKeyed } from "@/core/http/writeOnce";

interface Named {
  name: string;
}

/** Creates a record of one form, once. At a plain server it is the one of its name that `list` did not have before. */
export const useCreateOnce = (
  path: string,
  list: () => Promise<Array<Named & { id: string }>>,
): ((body: Named) => Promise<unknown>) =>
  useSentOnce((body: Named, key) => sendKeyed("post", path, body, key), {
    list,
    isIt: (body, { name }) => name === body.name,
  });
