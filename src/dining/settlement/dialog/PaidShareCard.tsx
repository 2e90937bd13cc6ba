import { Printer } from "lucide-react";
import { isMoney } from "@/core/lib/money";
import { formatMoney, formatTime, tr } from "@/i18n";
import { sumOfLegs } from "@/tables/rules/money";
import { recordShowsItemPrices } from "@/tables/rules/paymentRecords";
import { RECEIPT_STATUS_TEXTS } from "@/tables/rules/texts";
import { tipIn } from "@/tables/rules/tips";
import type { PaymentLegMethod, TablePaymentRecord } from "@/tables/store/tableData";
import { cn, ds, POSButton } from "@/ui/kit";
import { hasPricedOptions, OptionLines } from "./OptionLines";
import { relativeTimeLabel } from "./relativeTime";

/** Through `tr` when they are shown. */
const METHOD_LABELS: Partial<Record<PaymentLegMethod, string>> = {
  CASH: "Espèces",
  COUNTER: "TPE externe",
  CREDIT_NOTE: "Avoir",
};
const methodLabel = (method: PaymentLegMethod | undefined): string => tr(METHOD_LABELS[method ?? "CASH"] ?? "Espèces");

export interface PaidShareCardProps {
  record: TablePaymentRecord;
  index: number;
  latest: boolean;
  now: number;
  onPrint?: ((record: TablePaymentRecord) => void) | undefined;
}

/** One payment of a part of the table. */
export function PaidShareCard({ record, index, latest, now, onPrint }: PaidShareCardProps) {
  const { at, legs, items, by, remainingAfter, loyalty, receipt: status } = record;
  const tip = tipIn(legs);
  const badge = cn(ds.badge.base, "py-0.5");

  return (
    <article aria-label={tr("Part {{p0}}", { p0: index + 1 })} className="rounded-md border border-border p-3">
      <div className="flex items-start justify-between gap-3">
        <div className="min-w-0">
          <div className="flex flex-wrap items-center gap-1.5">
            <h3 className="font-semibold">{tr("Part {{p0}}", { p0: index + 1 })}</h3>
            <span className={cn(badge, ds.badge.neutral)}>
              {legs.length > 1 ? tr("Mixte") : methodLabel(legs[0]?.method)}
            </span>
            {items.length === 0 && at && <span className={cn(badge, ds.badge.neutral)}>{tr("Acompte")}</span>}
            {latest && <span className={cn(badge, ds.badge.success)}>{tr("Dernière")}</span>}
          </div>
          <p className="text-sm text-muted">
            {at ? `${formatTime(at)} · ${relativeTimeLabel(at, now)}` : tr("Heure non enregistrée (ancienne version)")}
            {by && ` · ${by}`}
          </p>
        </div>
        <span className="shrink-0 font-display text-lg font-bold tabular-nums">{formatMoney(sumOfLegs(legs))}</span>
      </div>
      <PaidItems record={record} />
      {tip > 0 && (
        <p className="mt-1 flex justify-between gap-2 text-sm">
          <span>{tr("Pourboire")}</span>
          <span className="tabular-nums">{formatMoney(tip)}</span>
        </p>
      )}
      <div className="mt-2 flex flex-wrap items-center justify-between gap-2 text-sm text-muted">
        <span className="flex flex-wrap gap-1.5">
          {legs.map(({ method, amount }, position) => (
            <span key={position} className={cn(badge, ds.badge.neutral, "tabular-nums")}>
              {methodLabel(method)} {formatMoney(amount)}
            </span>
          ))}
        </span>
        {remainingAfter !== undefined && (
          <span>
            {isMoney(remainingAfter) ? (
              <>
                {tr("Restait ensuite")} <span className="tabular-nums">{formatMoney(remainingAfter)}</span>
              </>
            ) : (
              tr("Table soldée")
            )}
          </span>
        )}
      </div>
      {loyalty && (
        <p className="mt-1.5 text-sm text-muted">
          {loyalty.name ?? loyalty.phone}
          {loyalty.redeemValue > 0 &&
            ` · ${loyalty.rewardName ? tr("{{p0}} offert", { p0: loyalty.rewardName }) : tr("{{p0}} pts utilisés", { p0: loyalty.pointsRedeemed })} −${formatMoney(loyalty.redeemValue)}`}{" "}
          · {tr("points crédités à la clôture de la table")}
        </p>
      )}
      {at && (
        <div className="mt-2 flex flex-wrap items-center justify-between gap-2 border-t border-border pt-2 text-sm">
          <span className={status === "failed" ? "text-error" : "text-muted"}>{RECEIPT_STATUS_TEXTS[status]()}</span>
          {onPrint && (
            <POSButton variant="secondary" size="sm" onClick={() => onPrint(record)}>
              <Printer aria-hidden size={16} />
              {status === "printed" ? tr("Réimprimer") : tr("Imprimer un reçu")}
            </POSButton>
          )}
        </div>
      )}
    </article>
  );
}

function PaidItems({ record }: { record: TablePaymentRecord }) {
  const { at, items } = record;
  if (items.length === 0)
    return (
      <p className="mt-2 text-sm text-muted">
        {at ? tr("Montant payé sans choisir d’articles (partage).") : tr("Paiement enregistré")}
      </p>
    );
  const showPrices = recordShowsItemPrices(record);

  return (
    <>
      <ul className="mt-2 flex flex-col gap-1 text-sm">
        {items.map(({ name, quantity, options, detail, total }, index) => (
          <li key={index} className="flex items-baseline gap-2">
            <span className="w-7 shrink-0 text-muted tabular-nums">{quantity}×</span>
            <span className="min-w-0 flex-1">
              {name}
              {options?.length ? (
                <OptionLines options={options} showPrices={showPrices} />
              ) : (
                detail && <span className="block text-xs text-muted">{detail}</span>
              )}
            </span>
            {showPrices && total !== undefined && <span className="tabular-nums">{formatMoney(total)}</span>}
          </li>
        ))}
      </ul>
      {showPrices && items.some(({ options }) => hasPricedOptions(options)) && (
        <p className="mt-1 text-xs text-muted">{tr("Suppléments compris dans le prix")}</p>
      )}
    </>
  );
}
