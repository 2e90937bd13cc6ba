import { useSentOnce } from "@/back_office/shared/useSentOnce";
import { writeOnce } from "@/core/http/writeOnce";

/** Creates a record of one form, once. */
export const useCreateOnce = (path: string): ((body: object) => Promise<unknown>) => useSentOnce((body: object, key) => writeOnce("post", path, body, key));
