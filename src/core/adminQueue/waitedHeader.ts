/**
 * For how many milliseconds an edit waited on the device until it was sent. Its moment by the device's clock may be
 * minutes off.
 */
export const WAITED_HEADER = "x-waited-ms";
