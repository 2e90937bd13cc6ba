import { type DBSchema, openDB } from "idb";

interface CopiesSchema extends DBSchema {
  values: { key: string; value: string };
}

/**
 * A browser's own second copy: it is on the disk soon, which the page's storage is up to a minute later. `lastKey` is
 * written when all else is, and takes it along to the disk: a wait for the disk at each value would take too long.
 */
export async function openBrowserCopies(lastKey: string) {
  const db = await openDB<CopiesSchema>("caisse-kept-copies", 1, {
    upgrade: (created) => void created.createObjectStore("values"),
  });

  const write = async (key: string, value: string | null) => {
    const { store, done } = db.transaction("values", "readwrite", {
      durability: key === lastKey ? "strict" : "relaxed",
    });

    await Promise.all([value === null ? store.delete(key) : store.put(value, key), done]);
  };

  return {
    get: async (key: string): Promise<string | null> => (await db.get("values", key)) ?? null,
    set: (key: string, value: string): Promise<void> => write(key, value),
    remove: (key: string): Promise<void> => write(key, null),
  };
}
