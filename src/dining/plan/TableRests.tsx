import { TriangleAlert } from "lucide-react";
import { useStore } from "zustand";
import { bareTableName } from "@/core/orders/texts/tableNote";
import { formatMoney, tr } from "@/i18n";
import { type KeptRest, tableRests, tableRestsStore } from "@/tables/otherTills/tellTables";
import { unpaidQuantity } from "@/tables/rules/lines";
import { restMoney } from "@/tables/rules/takeOver";
import { useConfirm } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";

function textOf({ rest }: KeptRest): string {
  if (!rest) return "";
  const money = restMoney(rest);
  const dishes = rest.items.flatMap((line) =>
    unpaidQuantity(line) > 0 ? [`${unpaidQuantity(line)} × ${line.name}`] : [],
  );

  return [
    ...(money > 0 ? [tr("{{p0}} encaissés ici", { p0: formatMoney(money) })] : []),
    ...(dishes.length > 0 ? [tr("jamais facturé : {{p0}}", { p0: dishes.join(", ") })] : []),
  ].join(" · ");
}

/** What was done here at tables that another till has closed since. It stays until somebody has settled it. */
export function TableRests() {
  const rests = useStore(tableRestsStore, (state) => state.rests);
  const { confirm, dialog } = useConfirm();

  const settle = async (kept: KeptRest) => {
    const question = tr("L’argent a été rendu au client ou compté dans la caisse, et rien ne reste à facturer ?");
    const isSettled = await confirm(kept.tableName, question, "warning", { confirm: tr("C’est réglé") });
    if (isSettled) tableRests.drop(kept.id);
  };

  return (
    <>
      {rests
        .filter(({ isOver }) => isOver)
        .map((kept) => (
          <div
            key={kept.id}
            role="alert"
            className={cn(ds.badge.warning, "mx-4 mt-2 flex flex-wrap items-center gap-3 rounded-md px-4 py-2 text-sm")}
          >
            <TriangleAlert aria-hidden size={18} className="shrink-0" />
            <p className="min-w-0 flex-1 basis-60">
              <strong>
                {tr("La table {{p0}} a été encaissée sur l’autre caisse", { p0: bareTableName(kept.tableName) })}
              </strong>{" "}
              — {textOf(kept)}
            </p>
            <POSButton variant="secondary" onClick={() => void settle(kept)}>
              {tr("C’est réglé")}
            </POSButton>
          </div>
        ))}
      {dialog}
    </>
  );
}
