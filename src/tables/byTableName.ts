/** Tables as people count them: T2 before T10. Built once: a list of 150 tables compares a thousand times. */
export const byTableName = new Intl.Collator("fr", { numeric: true });
