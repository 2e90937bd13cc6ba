/**
 * What brings a device's storage from one version to the next. Whoever changes what is stored adds an entry at the end:
 * each key that changes, with a function that makes the new value out of the old one, or `undefined` to remove it. It
 * is never changed once a restaurant has it.
 */
export const STORAGE_STEPS: ReadonlyArray<Readonly<Record<string, (value: unknown) => unknown>>> = [];
