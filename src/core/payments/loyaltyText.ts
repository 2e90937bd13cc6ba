import { frenchAmount } from "@/core/lib/money";
import { currencySymbol, tr, trPlural } from "@/i18n";
import type { LoyaltyResult } from "./loyaltyResult";

const countPoints = (n: number): string => trPlural(n, "{{n}} point", "{{n}} points");

function pointsText({ pointsEarned, balance }: LoyaltyResult, balanceEuros: number | null): string {
  const money = balanceEuros === null ? "" : ` (${frenchAmount(balanceEuros)} ${currencySymbol()})`;
  const balanceText = `${countPoints(balance)}${money}`;
  if (pointsEarned <= 0) return tr("Solde fidélité : {{p0}}", { p0: balanceText });

  return tr("+{{p0}} {{p1}} fidélité — solde {{p2}}", {
    p0: pointsEarned,
    p1: pointsEarned > 1 ? tr("points") : tr("point"),
    p2: balanceText,
  });
}

function rewardsText(result: LoyaltyResult): string {
  const points = pointsText(result, null);
  const { rewardsAvailable, rewardName, nextReward } = result;

  if (rewardsAvailable) {
    const available = rewardName
      ? tr("récompense disponible : {{p0}}", { p0: rewardName })
      : trPlural(rewardsAvailable, "{{n}} récompense disponible en caisse", "{{n}} récompenses disponibles en caisse");

    return `${points} · ${available}`;
  }

  return nextReward
    ? tr("{{p0}} · encore {{p1}} avant vos {{p2}} offertes", {
        p0: points,
        p1: countPoints(nextReward.missing),
        p2: nextReward.name,
      })
    : points;
}

function stampsText({ stampsRequired, balance, rewardsAvailable, rewardName }: LoyaltyResult): string | undefined {
  if (!stampsRequired) return undefined;

  const reward = rewardName ? tr("votre {{p0}}", { p0: rewardName }) : tr("votre récompense");
  if ((rewardsAvailable ?? Math.floor(balance / stampsRequired)) >= 1)
    return tr("Carte complète : {{p0}} est offert à votre prochaine commande (en caisse)", { p0: reward });

  const stamps = balance % stampsRequired;

  return tr("{{p0}}/{{p1}} tampons — encore {{p2}} avant {{p3}} offert", {
    p0: stamps,
    p1: stampsRequired,
    p2: stampsRequired - stamps,
    p3: reward,
  });
}

function textOf(result: LoyaltyResult): string | undefined {
  if (result.mode === "POINTS") return pointsText(result, result.balanceEuros);
  return result.mode === "REWARDS" ? rewardsText(result) : stampsText(result);
}

/** The one line for the receipt and the screens. Some printers know no accents nor dashes. */
export function formatLoyaltyResult(
  result: LoyaltyResult | null | undefined,
  stripAccents = false,
): string | undefined {
  if (!result) return undefined;
  const text = textOf(result);

  return stripAccents
    ? text
        ?.normalize("NFD")
        .replace(/[\u0300-\u036f]/g, "")
        .replace(/[–—]/g, "-")
    : text;
}
