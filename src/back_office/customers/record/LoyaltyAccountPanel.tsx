import { useState } from "react";
import { loyaltyUnitForMode, loyaltyUnitWord } from "@/customers/format";
import { customerTranslate } from "@/customers/i18n";
import type { LoyaltyAccount, LoyaltyAdjustResult, LoyaltyTransaction } from "@/customers/loyaltyService";
import { ds, Panel, POSButton } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import type { Loaded } from "@/ui/page/useLoaded";
import { kpiGrid, SalesKpiCard } from "@/ui/tables/SalesKpiCard";
import { LoyaltyAdjustDialog } from "../loyalty/LoyaltyAdjustDialog";
import { LoyaltyTransactionList } from "../loyalty/LoyaltyTransactionList";
import { stampsProgress } from "./stampsProgress";

function waitingRewards(account: LoyaltyAccount): string | undefined {
  const { mode, points, rewards = [], rewardProduct } = account;
  const full = stampsProgress(account)?.rewards ?? 0;

  if (full > 0) {
    const text =
      full > 1
        ? customerTranslate("{{p0}} récompenses à utiliser", { p0: full })
        : customerTranslate("1 récompense à utiliser");

    return rewardProduct ? `${text} (${rewardProduct.name})` : text;
  }

  const within = mode === "REWARDS" ? rewards.filter(({ pointsCost }) => pointsCost <= points) : [];

  return within.length > 0
    ? customerTranslate("Peut obtenir : {{p0}}", { p0: within.map(({ name }) => name).join(", ") })
    : undefined;
}

interface LoyaltyAccountPanelProps {
  account: LoyaltyAccount;
  transactions: Loaded<LoyaltyTransaction[]>;
  accountLabel: string;
  canAdjust: boolean;
  onAdjusted: (result: LoyaltyAdjustResult) => void;
  /** The dialog was closed: what became of a correction without an answer shows in the account. */
  onAdjustClosed: () => void;
}

export function LoyaltyAccountPanel({
  account,
  transactions,
  accountLabel,
  canAdjust,
  onAdjusted,
  onAdjustClosed,
}: LoyaltyAccountPanelProps) {
  const [isAdjusting, setAdjusting] = useState(false);
  const unit = loyaltyUnitForMode(account.mode);
  const progress = stampsProgress(account);
  const hint = waitingRewards(account);

  return (
    <div className="flex flex-col gap-4">
      <div className={kpiGrid}>
        <SalesKpiCard
          label={unit === "stamps" ? customerTranslate("Tampons") : customerTranslate("Points")}
          value={progress ? `${progress.current}/${progress.required}` : account.points}
          {...(hint ? { hint } : {})}
        />
        <SalesKpiCard label={customerTranslate("Total gagne")} value={account.totalEarned} />
        <SalesKpiCard label={customerTranslate("Total utilise")} value={account.totalRedeemed} />
      </div>
      <Panel as="section" className="flex flex-col gap-2">
        <div className="flex min-h-12 flex-wrap items-center justify-between gap-2">
          <h2 className={ds.text.sectionTitle}>{customerTranslate("Historique des transactions")}</h2>
          {canAdjust && (
            <POSButton variant="secondary" onClick={() => setAdjusting(true)}>
              {customerTranslate("Ajuster les {{p0}}", { p0: loyaltyUnitWord(unit) })}
            </POSButton>
          )}
        </div>
        <LoadedList of={transactions} empty={<LoyaltyTransactionList transactions={[]} />}>
          {(entries) => <LoyaltyTransactionList transactions={entries} unit={unit} />}
        </LoadedList>
      </Panel>
      {canAdjust && (
        <LoyaltyAdjustDialog
          isOpen={isAdjusting}
          accountId={account.id}
          currentPoints={account.points}
          accountLabel={accountLabel}
          unit={unit}
          onAdjusted={onAdjusted}
          onClose={() => {
            setAdjusting(false);
            onAdjustClosed();
          }}
        />
      )}
    </div>
  );
}
