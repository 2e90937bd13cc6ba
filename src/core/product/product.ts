/** The application's version: the About screen, the heartbeat and crash reports name this one. */
export const APP_VERSION = "1.2.28";

/** Relative, because the till may be opened from a folder of files. */
export const appIconUrl = "./brand/varno/icon.svg";
