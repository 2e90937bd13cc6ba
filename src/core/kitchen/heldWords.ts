/* Apart from the tickets of changes: the register needs these words before it can be used, and the tickets later. */

export const LATER = "Plus tard";

/** Of a dish whose ticket says in how long it is wanted, and that waits until it is called for now. */
export const WHEN_CALLED = "Plus tard (envoi manuel)";

/** Stands under a dish that the cook must not begin yet. */
export const HELD_OPTION = { name: LATER, price: 0, isForAll: true } as const;
