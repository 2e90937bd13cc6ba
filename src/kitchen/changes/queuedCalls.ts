import { enqueueAdminMutation } from "@/core/adminQueue/adminMutations";
import { hasAdminOfflineDb, listAdminMutations } from "@/core/adminQueue/adminOfflineDb";
import { currentPath } from "@/core/adminQueue/adminReplay";
import { asRecord } from "@/core/lib/json";
import { fireItemPath } from "@/core/orders/service/orderService";

/** The server hears later that a held dish was called for. */
export function queueCall(orderId: string, itemId: string, printsItself: boolean): Promise<void> {
  return enqueueAdminMutation({
    method: "patch",
    path: fireItemPath(orderId, itemId),
    ...(printsItself ? { data: { ours: { printsItself } } } : {}),
  });
}

/** The lines whose paper came out here while the server was away, and that it still takes for held. */
export async function linesCalledHere(): Promise<Set<string>> {
  const waiting = hasAdminOfflineDb() ? await listAdminMutations().catch(() => []) : [];
  const paths = waiting
    .filter(({ data, refusal }) => !refusal && asRecord(asRecord(data).ours).printsItself === true)
    .map(({ path }) => path);
  const known = [...paths, ...(await Promise.all(paths.map(currentPath)))];
  return new Set(known.flatMap((path) => /\/items\/([^/]+)\/fire$/.exec(path)?.[1] ?? []));
}
