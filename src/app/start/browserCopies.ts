import { type DBSchema, openDB } from "idb";
import type { Copies } from "./copies";

interface CopiesSchema extends DBSchema {
  /** Null for what was removed. */
  values: { key: string; value: string | null };
}

/**
 * A browser's own second copy: it is on the disk soon, which the page's storage is up to a minute later. `lastKey` is
 * written when all else is, and takes it along to the disk: a wait for the disk at each value would take too long.
 */
export async function openBrowserCopies(lastKey: string): Promise<Copies> {
  const db = await openDB<CopiesSchema>("caisse-kept-copies", 1, {
    upgrade: (created) => void created.createObjectStore("values"),
  });

  return {
    get: async (name) => (await db.get("values", name)) ?? null,
    names: () => db.getAllKeys("values"),
    // All of them or none: a paid sale without its emptied cart would be sold again.
    write: async (changes) => {
      const durability = changes.has(lastKey) ? "strict" : "relaxed";
      const { store, done } = db.transaction("values", "readwrite", { durability });
      const writes = [...changes].map(([name, value]) => store.put(value, name));

      return Promise.all([...writes, done]).then(
        () => [],
        () => [...changes.keys()],
      );
    },
  };
}
