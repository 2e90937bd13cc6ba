/** Why a ticket did not come out, in the words that the till knows how to translate. */
export class PrinterError extends Error {}

/** The printer had some of the ticket when it failed. It may have come out: nobody may print it again unseen. */
export class MaybeSentError extends PrinterError {
  constructor() {
    super(
      "L'imprimante n'a pas confirmé l'impression : vérifie si le ticket est sorti avant de le réimprimer. (PRINT_MAYBE_SENT)",
    );
  }
}

export const causeOf = (error: unknown): string =>
  String((error as { code?: unknown } | undefined)?.code ?? (error instanceof Error ? error.message : error));
