import type Database from "libsql";

/**
 * What brings a data file from one version to the next. Whoever changes what is stored adds a function at the end: it
 * finds everything as the version before left it, and is never changed once a restaurant has it.
 */
export const DATA_STEPS: ReadonlyArray<(db: Database.Database) => void> = [];
