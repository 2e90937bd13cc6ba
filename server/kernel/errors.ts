/** A refusal that the till can act on: a status, a code for programs and a French text for people. */
export class ApiError extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    /** Further fields of the answer's body. */
    readonly details: Readonly<Record<string, unknown>> = {},
  ) {
    super(message);
  }
}

/** Whether a write failed because nothing more fits on the disk, in the data file or beside it. */
export function isDiskFull(error: unknown): boolean {
  const { code = "", message = "" } = (error ?? {}) as { code?: string; message?: string };
  return /^(SQLITE_FULL|ENOSPC|EDQUOT)/.test(code) || /disk is full/i.test(message);
}

export const diskFull = () =>
  new ApiError(
    507,
    "DISK_FULL",
    "Le disque du serveur est plein : rien n'a été enregistré. Libérez de la place sur cet ordinateur, puis recommencez.",
  );

/**
 * Other contents came under a key that was used before: the answer of that time would be the answer to something else.
 */
export const keyAlreadyUsed = () =>
  new ApiError(409, "KEY_ALREADY_USED", "Cette opération a déjà été enregistrée avec un autre contenu.");

export const notFound = (what: string) => new ApiError(404, "NOT_FOUND", `${what} introuvable`);

/** A start that cannot go on. Its message is one sentence for the person at the keyboard. */
export class StartError extends Error {}
