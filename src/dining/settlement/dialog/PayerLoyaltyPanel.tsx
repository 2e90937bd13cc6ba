import { Star, X } from "lucide-react";
import { useState } from "react";
import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { toast } from "@/core/notify/notifStore";
import type { LoyaltyAccount } from "@/customers/loyaltyService";
import type { CustomerRef } from "@/customers/records";
import { formatMoney, tr } from "@/i18n";
import { CustomerModal } from "@/payments/customer/CustomerModal";
import { LoyaltyPointsPicker } from "@/payments/customer/LoyaltyPointsPicker";
import { parseLoyaltyProgram } from "@/pricing/loyalty";
import { useLoyaltyAccount } from "@/register/loyalty/useLoyaltyAccount";
import {
  earnedForShare,
  type LoyaltyShareLine,
  pointsRedeemChoice,
  type RedeemOption,
  redeemOptionsForShare,
} from "@/tables/rules/payerLoyalty";
import type { LoyaltyRedeemChoice, TablePayer } from "@/tables/store/tableData";
import { cn, ds } from "@/ui/kit";

export interface PayerLoyaltyPanelProps {
  payer: TablePayer | null;
  redeem: LoyaltyRedeemChoice | null;
  /** What the guest pays for, and what it costs. */
  lines: readonly LoyaltyShareLine[];
  amount: number;
  /** Part of the share is paid: nothing changes any more. */
  locked: boolean;
  isTableCustomer?: boolean;
  onPayer: (payer: TablePayer | null) => void;
  onRedeem: (redeem: LoyaltyRedeemChoice | null) => void;
}

const smallButton = cn(ds.button.base, ds.button.secondary, ds.focusRing, "min-h-11 px-3 py-1.5 text-sm leading-tight");

/** Who pays this share: they earn points on it, and may use those they have. */
export function PayerLoyaltyPanel(props: PayerLoyaltyPanelProps) {
  const { payer, locked, isTableCustomer = false, onPayer, onRedeem } = props;
  const isReachable = useStore(ConnectionStore, (state) => state.isServerReachable);
  const [isChoosing, setChoosing] = useState(false);

  const choose = (customer: CustomerRef | null) => {
    if (!customer) return;

    if (!customer.phone) {
      toast(tr("Ce client n’a pas de numéro de téléphone : il ne peut pas cumuler de points."), "error");
      return;
    }

    onRedeem(null);
    onPayer({
      phone: customer.phone,
      ...(customer.name ? { name: customer.name } : {}),
      ...(customer.id ? { customerId: customer.id } : {}),
    });
  };

  const remove = () => {
    onRedeem(null);
    onPayer(null);
  };

  return (
    <section className="order-1 rounded-md border border-border px-3 py-2">
      <div className="flex items-center gap-2">
        <Star aria-hidden size={18} className={cn("shrink-0", payer ? "text-action-text" : "text-muted")} />
        <div className="min-w-0 flex-1 text-sm">
          {payer ? (
            <PayerName payer={payer} isTableCustomer={isTableCustomer} />
          ) : (
            <NoPayer isReachable={isReachable} />
          )}
        </div>
        {!locked &&
          isReachable &&
          (payer ? (
            <button
              type="button"
              data-meaning="remove"
              aria-label={tr("Retirer le client fidélité")}
              title={tr("Retirer le client fidélité")}
              onClick={remove}
              className={ds.iconButton}
            >
              <X aria-hidden size={18} />
            </button>
          ) : (
            <button type="button" onClick={() => setChoosing(true)} className={smallButton}>
              {tr("Identifier")}
            </button>
          ))}
      </div>
      {payer && <PayerAccount {...props} payer={payer} />}
      {payer && isTableCustomer && !locked && isReachable && (
        <p className="mt-1 text-xs text-muted">
          {tr("Proposé d’office : retirez-le (×) si une autre personne paie cette part.")}
        </p>
      )}
      {isChoosing && <CustomerModal customer={null} onChange={choose} onClose={() => setChoosing(false)} />}
    </section>
  );
}

const PayerName = ({ payer: { name, phone }, isTableCustomer }: { payer: TablePayer; isTableCustomer: boolean }) => (
  <span className="flex flex-wrap items-center gap-x-2">
    <span className="font-semibold">{name ?? phone}</span>
    {name && (
      <span dir="ltr" className="text-muted tabular-nums">
        {phone}
      </span>
    )}
    {isTableCustomer && (
      <span className={cn(ds.badge.base, ds.badge.neutral, "py-0.5")}>{tr("Client de la table")}</span>
    )}
  </span>
);

const NoPayer = ({ isReachable }: { isReachable: boolean }) =>
  isReachable ? (
    <>
      <span className="font-semibold">{tr("Client fidélité")}</span>{" "}
      <span className="text-muted">· {tr("facultatif")}</span>
      <span className="block text-xs text-muted">{tr("La personne qui paie cumule des points sur sa part")}</span>
    </>
  ) : (
    <span className="text-muted">{tr("Fidélité indisponible hors ligne")}</span>
  );

function PayerAccount({
  payer,
  redeem,
  lines,
  amount,
  locked,
  onRedeem,
}: PayerLoyaltyPanelProps & { payer: TablePayer }) {
  const { account, isLoading } = useLoyaltyAccount(payer.phone, redeem !== null);
  if (isLoading && !account) return <p className="mt-1 text-sm text-muted">{tr("Recherche du compte…")}</p>;

  const program = account && parseLoyaltyProgram(account);
  const earned = program && earnedForShare(program.mode, account.pointsPerEuro, amount - (redeem?.value ?? 0));
  const options = program ? redeemOptionsForShare(program, account.points, lines, amount) : [];

  return (
    <div className="mt-1 flex flex-col gap-1.5 text-sm">
      {redeem ? (
        <div className="flex items-center justify-between gap-2 text-success">
          <span>
            −{formatMoney(redeem.value)} (
            {redeem.rewardName ? tr("{{p0}} offert", { p0: redeem.rewardName }) : `${redeem.points} ${tr("pts")}`})
          </span>
          {!locked && (
            <button type="button" onClick={() => onRedeem(null)} className={smallButton}>
              {tr("Retirer")}
            </button>
          )}
        </div>
      ) : (
        <Redeeming account={account} options={locked ? [] : options} onRedeem={onRedeem} />
      )}
      {earned && (
        <p className="text-muted">
          {earned.kind === "stamp"
            ? tr("+1 tampon pour cette part (1 par table)")
            : tr("+{{p0}} pts pour cette part", { p0: earned.points })}{" "}
          · {tr("crédités à la clôture de la table")}
        </p>
      )}
    </div>
  );
}

function Redeeming({
  account,
  options,
  onRedeem,
}: {
  account: LoyaltyAccount | null;
  options: readonly RedeemOption[];
  onRedeem: (redeem: LoyaltyRedeemChoice) => void;
}) {
  if (!account) return <p className="text-muted">{tr("Nouveau compte fidélité")}</p>;
  if (options.length === 0) return <p className="text-muted">{tr("Solde : {{p0}} pts", { p0: account.points })}</p>;

  return options.map((option) => {
    if (option.kind === "points") {
      const { usablePoints, eurosPer100 } = option;

      return (
        <LoyaltyPointsPicker
          key="points"
          balance={account.points}
          usablePoints={usablePoints}
          eurosPer100={eurosPer100}
          scopeLabel={tr("utilisables sur sa part")}
          onUse={(points) => onRedeem(pointsRedeemChoice(points, eurosPer100))}
        />
      );
    }

    const { name, points, value, productId, rewardId } = option;

    return (
      <button
        key={rewardId ?? productId}
        type="button"
        onClick={() => onRedeem({ points, value, productId, rewardName: name, ...(rewardId ? { rewardId } : {}) })}
        className={smallButton}
      >
        {tr("Offrir {{p0}}", { p0: name })} · {points} {tr("pts")}
      </button>
    );
  });
}
