/**
 * The ingredient that an option leaves out: this till calls the option "Sans oignons", in either language, and another
 * app "Oignons".
 */
export const leftOutName = (name: string): string => name.trim().replace(/^(sans|no|without)\s+/i, "");
