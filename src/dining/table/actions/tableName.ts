import { tableStore } from "@/tables/store/tableStore";

/** What people call the table. */
export const tableNameOf = (tableId: string): string | undefined => tableStore.getState().tables.find(({ id }) => id === tableId)?.name;
