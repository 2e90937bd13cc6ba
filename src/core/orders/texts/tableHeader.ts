/**
 * Where the guests sit by now, as the till calls it, for the kitchen's ticket. It goes beside the change: made again
 * after a lost answer, and from another table, the change is still the same.
 */
export const tableHeader = (name: string | undefined): Record<string, string> =>
  name ? { "x-table": encodeURIComponent(name) } : {};
