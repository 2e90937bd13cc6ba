import { useStore } from "zustand";
import { formatMoney, trPlural } from "@/i18n";
import { unpaidQuantity } from "@/tables/rules/lines";
import { tableStore } from "@/tables/store/tableStore";
import { tableDue } from "@/tables/tableDue";

/** Who counts the drawer goes home: what is still owed at this till's own tables would be asked for by nobody. */
export function OpenTables() {
  const { sessions, tables } = useStore(tableStore);
  const open = tables.flatMap(({ id, name }) => {
    const session = sessions[id];
    if (!session || session.booking) return [];
    const due = tableDue(session);
    return due > 0 || session.items.some((line) => unpaidQuantity(line) > 0) ? [`${name} (${formatMoney(due)})`] : [];
  });

  if (open.length === 0) return null;

  return (
    <p role="status" className="mt-2 rounded-md bg-warning/10 p-3 text-sm text-warning">
      {trPlural(open.length, "Table encore ouverte ici : {{p0}}", "Tables encore ouvertes ici : {{p0}}", {
        p0: open.join(", "),
      })}
    </p>
  );
}
