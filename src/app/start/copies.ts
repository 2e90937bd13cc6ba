/** A device's second place for values, by their names. */
export interface Copies {
  /** Also of what was removed: a storage that has lost its last changes still has that. */
  names: () => Promise<string[]>;
  get: (name: string) => Promise<string | null>;
  /**
   * Writes them in this order; null removes one. Gives back the names of what the device refused. The stamp comes last,
   * and only with all of them: it says that nothing is missing up to there.
   */
  write: (changes: ReadonlyMap<string, string | null>, stamp?: string) => Promise<string[]>;
}

/** Counts the changes: a storage that has lost its last ones is behind its copy. */
export const STAMP_KEY = "caisse_kept_stamp";

/** The list of the names, where the store cannot be asked what it holds. */
export const NAMES_KEY = "caisse_kept_names";
