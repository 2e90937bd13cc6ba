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

export const notFound = (what: string) => new ApiError(404, "NOT_FOUND", `${what} introuvable`);

/** A start that cannot go on. Its message is one sentence for the person at the keyboard. */
export class StartError extends Error {}
