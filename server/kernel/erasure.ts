import { statfsSync } from "node:fs";
import type { Row } from "./row";
import { EVERYBODY, type Store } from "./store";

/*
 * What is overwritten or removed stays readable in the unused parts of the data file, until the file is written anew.
 */

const IS_DUE = "erasure-due";

/** What is done in a moment needs no words. */
const QUICK_BYTES = 64 * 1024 * 1024;

/**
 * To write the file anew would keep every till waiting: it is done at the next stop, however many power cuts come
 * first.
 */
export const eraseAtStop = (store: Store): void => void store.saveSetting(EVERYBODY, IS_DUE, true);

/** It holds for all data files of this process. */
const draftIn = (db: Store["db"], folder: string): void =>
  void db.exec(`PRAGMA temp_store_directory = '${folder.replaceAll("'", "''")}'`);

/** Cut short, it leaves the data as it was, and is done at the stop after. */
export function eraseIfDue(store: Store, dataDir: string): void {
  const { db } = store;
  if (!db.open || !store.setting(EVERYBODY, IS_DUE, false)) return;

  const [{ used }] = db
    .prepare(
      "SELECT (page_count - freelist_count) * page_size AS used FROM pragma_page_count, pragma_freelist_count, pragma_page_size",
    )
    .all() as [Row & { used: number }];
  const { bavail, bsize } = statfsSync(dataDir);
  // Once as a draft, and once in the log.
  const needed = 2 * used;
  if (bavail * bsize < needed)
    return console.error(
      `What forgotten customers have left in the data file is erased at a stop with ${Math.ceil(needed / 1e9)} GB free on the disk.`,
    );

  if (used > QUICK_BYTES)
    console.log(
      "Erasing what forgotten customers have left in the data file. With years of sales this takes a minute or two.",
    );

  try {
    // The draft would else stand in memory, or in the system's folder for temporary files, which may be small.
    draftIn(db, dataDir);
    db.exec("PRAGMA temp_store = FILE; VACUUM");
    store.saveSetting(EVERYBODY, IS_DUE, false);
  } catch (error) {
    console.error("What forgotten customers have left in the data file is erased at the next stop", error);
  } finally {
    draftIn(db, "");
  }
}
