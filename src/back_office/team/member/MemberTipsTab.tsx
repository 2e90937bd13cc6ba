import { round2 } from "@/core/lib/money";
import { formatDayAndTime, formatMoney, tr } from "@/i18n";
import { tableTitle } from "@/tables/tableName";
import { Panel } from "@/ui/kit";
import type { MemberTip } from "../teamService";

const paymentLabel = (method: string): string =>
  ({
    CASH: tr("Espèces"),
    CARD: tr("Carte"),
    MIXED: tr("Mixte"),
    OTHER: tr("Autre"),
    COUNTER: tr("TPE externe"),
    MEAL_VOUCHER: tr("Titre-restaurant"),
  })[method] ?? method;

export const MemberTipsTab = ({ tips }: { tips: readonly MemberTip[] }) => (
  <div className="flex flex-col gap-4">
    <Panel className="flex items-end justify-between gap-3">
      <div>
        <p className="text-sm text-muted">{tr("Pourboires sur la période")}</p>
        <p className="font-display text-2xl font-bold tabular-nums">
          {formatMoney(round2(tips.reduce((sum, { amount }) => sum + amount, 0)))}
        </p>
      </div>
      <p className="text-sm text-muted">{tr("{{p0}} commande(s)", { p0: tips.length })}</p>
    </Panel>
    {tips.length === 0 ? (
      <Panel className="text-sm text-muted">{tr("Aucun pourboire sur la période.")}</Panel>
    ) : (
      <ul className="divide-y divide-border rounded-lg border border-border bg-surface">
        {tips.map(({ orderId, orderNumber, at, amount, tableName, source, paymentMethod }) => (
          <li key={orderId} className="flex items-center gap-4 px-4 py-3 text-sm">
            <span className="w-24 shrink-0 text-muted tabular-nums">{formatDayAndTime(at)}</span>
            <span className="min-w-0 flex-1">
              <span className="block font-semibold">{tableName ? tableTitle(tableName) : tr("Vente directe")}</span>
              <span className="text-muted">
                {[
                  source === "APP" ? tr("app serveurs") : `#${orderNumber}`,
                  ...(paymentMethod ? [paymentLabel(paymentMethod)] : []),
                ].join(" · ")}
              </span>
            </span>
            <strong className="tabular-nums">+{formatMoney(amount)}</strong>
          </li>
        ))}
      </ul>
    )}
  </div>
);
