/** Tables as people count them: T2 before T10. */
export const byTableName = new Intl.Collator("fr", { numeric: true });
