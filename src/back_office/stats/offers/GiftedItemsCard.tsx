import { Gift } from "lucide-react";
import { formatDayAndTime, formatMoney, tr } from "@/i18n";
import { cn, ds, EmptyState, Panel } from "@/ui/kit";
import type { GiftedLine } from "../data/statsService";

const GIFTED_LINES_SHOWN = 100;
const columns =
  "grid grid-cols-2 gap-x-3 gap-y-1 px-4 py-2.5 text-sm md:grid-cols-[2fr_0.8fr_1.2fr_1fr_96px] md:items-center";

const GiftedLineRow = ({ line: { productName, quantity, orderNumber, by, at, cost } }: { line: GiftedLine }) => (
  <li className={columns}>
    <span className="font-semibold">{quantity > 1 ? `${quantity}× ${productName}` : productName}</span>
    <span>
      {tr("Commande")} #{orderNumber}
    </span>
    <span className="text-muted">{by ? tr("par {{p0}}", { p0: by }) : "—"}</span>
    <span className="text-muted tabular-nums">{formatDayAndTime(at)}</span>
    <span className="font-semibold tabular-nums">{formatMoney(cost)}</span>
  </li>
);

interface GiftedItemsCardProps {
  lines: readonly GiftedLine[];
  quantity: number;
  cost: number;
  orders: number | undefined;
}

/** What was given on the house, dish by dish. */
export const GiftedItemsCard = ({ lines, quantity, cost, orders }: GiftedItemsCardProps) => (
  <Panel as="section" padding="none">
    <div className="flex flex-wrap items-center gap-3 px-4 py-3">
      <Gift aria-hidden size={22} className="text-error" />
      <div className="min-w-48 flex-1">
        <h2 className={ds.text.sectionTitle}>{tr("Articles offerts")}</h2>
        <p className="text-sm text-muted">
          {tr("Un article offert à la caisse par ligne, valorisé au prix de la carte.")}
        </p>
      </div>
      {lines.length > 0 && (
        <p className="text-end text-sm text-muted">
          <strong className="block font-display text-2xl font-bold text-error tabular-nums">{formatMoney(cost)}</strong>
          {tr("{{p0}} article(s)", { p0: quantity })}
          {orders ? ` · ${tr("{{p0}} commande(s)", { p0: orders })}` : ""}
        </p>
      )}
    </div>
    {lines.length === 0 ? (
      <EmptyState compact title={tr("Aucun article offert sur cette période")} />
    ) : (
      <>
        <p
          aria-hidden
          className={cn(columns, "hidden border-t border-border py-2 text-xs font-semibold text-muted md:grid")}
        >
          <span>{tr("Article")}</span>
          <span>{tr("Commande")}</span>
          <span>{tr("Offert par")}</span>
          <span>{tr("Date")}</span>
          <span>{tr("Valeur")}</span>
        </p>
        <ul className="divide-y divide-border border-t border-border">
          {lines.map((line, index) => (
            <GiftedLineRow key={`${line.orderId ?? line.orderNumber} ${index}`} line={line} />
          ))}
        </ul>
      </>
    )}
    {lines.length >= GIFTED_LINES_SHOWN && (
      <p className="border-t border-border px-4 py-2 text-sm text-muted">
        {tr("{{p0}} derniers offerts affichés", { p0: GIFTED_LINES_SHOWN })}
      </p>
    )}
  </Panel>
);
