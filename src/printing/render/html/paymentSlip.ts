import { bareTableName } from "@/core/orders/texts/tableNote";
import type { RestaurantInfo } from "@/core/session/user";
import { currencySymbol, tr } from "@/i18n";
import type { PaymentSlip } from "../../model/printPayload";
import { plainAmount } from "../templates/shared";
import { escapeHtml, htmlLine, SEPARATOR } from "./htmlDocument";

const money = (amount: number) => `${plainAmount(amount)} ${escapeHtml(currencySymbol())}`;

export const paymentSlipHtml = (
  { tableName, amount, paidBefore, remaining }: PaymentSlip,
  restaurant: RestaurantInfo | null,
): string =>
  [
    htmlLine("bold", escapeHtml(restaurant?.name)),
    htmlLine("bold", escapeHtml(tr("REÇU DE PAIEMENT"))),
    htmlLine("s11", escapeHtml(tr("Paiement partiel - ce n'est pas un ticket de caisse"))),
    SEPARATOR,
    htmlLine("bold s18", escapeHtml(`${tr("Table")} ${bareTableName(tableName)}`)),
    SEPARATOR,
    `<div>${escapeHtml(tr("Payé"))} : <span class="bold">${money(amount)}</span></div>`,
    paidBefore > 0 ? `<div>${escapeHtml(tr("Déjà payé avant"))} : ${money(paidBefore)}</div>` : "",
    `<div class="bold">${escapeHtml(tr("Reste à payer"))} : ${money(remaining)}</div>`,
  ].join("");
