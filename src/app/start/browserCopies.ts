import { type DBSchema, openDB } from "idb";
import { type Copies, STAMP_KEY } from "./copies";

interface CopiesSchema extends DBSchema {
  /** Null for what was removed. */
  values: { key: string; value: string | null };
}

/** A browser's own second copy: it is on the disk at once, which the page's storage is up to a minute later. */
export async function openBrowserCopies(): Promise<Copies> {
  const db = await openDB<CopiesSchema>("caisse-kept-copies", 1, {
    upgrade: (created) => void created.createObjectStore("values"),
  });

  return {
    get: async (name) => (await db.get("values", name)) ?? null,
    names: () => db.getAllKeys("values"),
    // All of them or none: a paid sale without its emptied cart would be sold again.
    write: async (changes, stamp) => {
      const { store, done } = db.transaction("values", "readwrite", { durability: "strict" });
      const writes = [...changes].map(([name, value]) => store.put(value, name));
      if (stamp !== undefined) writes.push(store.put(stamp, STAMP_KEY));

      return Promise.all([...writes, done]).then(
        () => [],
        () => [...changes.keys()],
      );
    },
  };
}
