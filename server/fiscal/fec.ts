import { frenchAmount, round2 } from "@/core/lib/money";
import { businessDateOf } from "@/core/time";
import { vatFigures } from "../cash/figures";
import { isAdvance, receiptsOf } from "../cash/receipts";
import type { BriefOrder } from "../cash/soldOrders";
import { Download } from "../kernel/reader";
import type { Store } from "../kernel/store";
import type { PaymentRecord } from "../model";
import { businessSettings } from "../settings/business";
import { restaurantInfo } from "../settings/restaurantInfo";
import { type Days, dailyPayments } from "./salesExport";

const COLUMNS = [
  "JournalCode",
  "JournalLib",
  "EcritureNum",
  "EcritureDate",
  "CompteNum",
  "CompteLib",
  "CompAuxNum",
  "CompAuxLib",
  "PieceRef",
  "PieceDate",
  "EcritureLib",
  "Debit",
  "Credit",
  "EcritureLet",
  "DateLet",
  "ValidDate",
  "Montantdevise",
  "Idevise",
];

type Account = readonly [number: string, name: string];

const CARDS: Account = ["511500", "Cartes bancaires à encaisser"];
const MONEY_ACCOUNTS: Record<PaymentRecord["method"], Account> = {
  CASH: ["530000", "Caisse"],
  CARD: CARDS,
  COUNTER: CARDS,
  MEAL_VOUCHER: ["511700", "Titres-restaurant à encaisser"],
  CREDIT_NOTE: ["419800", "Clients - avoirs à établir"],
};
const ADVANCES: Account = ["419100", "Clients - acomptes reçus"];
const TIPS: Account = ["467000", "Pourboires à reverser"];
const sales = (rate: number): Account => ["707000", `Ventes TVA ${rate} %`];
const vat = (rate: number): Account => ["445710", `TVA collectée ${rate} %`];

/** Positive amounts are debits. */
type Posting = readonly [account: Account, amount: number];

const total = (postings: readonly Posting[]): number => round2(postings.reduce((sum, [, amount]) => sum + amount, 0));

/** The money of a day on one side, what it was received for on the other. */
function postingsOf(legs: readonly PaymentRecord[], orderOf: (id: string) => BriefOrder | undefined): Posting[] {
  const byAccount = new Map<Account, number>();
  const post = (account: Account, amount: number) =>
    byAccount.set(account, round2((byAccount.get(account) ?? 0) + amount));

  for (const leg of legs) {
    post(MONEY_ACCOUNTS[leg.method], leg.amount);
    if (isAdvance(leg)) post(ADVANCES, -leg.amount);
    else post(TIPS, -leg.tip);
  }

  const taxes = vatFigures(receiptsOf(legs, orderOf).flatMap(({ sold }) => sold));
  const turnover = taxes.vat.flatMap(({ rate, ht, tva }): Posting[] => [
    [sales(rate), -ht],
    [vat(rate), -tva],
  ]);
  const postings = [...byAccount, ...turnover];
  // An entry must balance to the cent, and each rate was rounded by itself.
  const difference = total(postings);
  const [first, ...others] = turnover;
  const balanced = first ? [...byAccount, [first[0], round2(first[1] - difference)] as const, ...others] : postings;
  return balanced.filter(([, amount]) => amount !== 0);
}

/** The file day by day. */
function* fecParts(store: Store, restaurantId: string, days: Days): Generator<string> {
  yield COLUMNS.join("\t");

  for (const { day, legs, orderOf } of dailyPayments(store, restaurantId, days)) {
    const date = day.replaceAll("-", "");
    const rows = postingsOf(legs, orderOf).map(([[number, name], amount]) => {
      const sides = amount > 0 ? [frenchAmount(amount), frenchAmount(0)] : [frenchAmount(0), frenchAmount(-amount)];

      return [
        "VE",
        "Journal des ventes",
        `VE${date}`,
        date,
        number,
        name,
        "",
        "",
        `Z${date}`,
        date,
        `Ventes du ${day.split("-").toReversed().join("/")}`,
        ...sides,
        "",
        "",
        date,
        "",
        "",
      ];
    });

    yield rows.map((row) => `\r\n${row.join("\t")}`).join("");
  }
}

/** The accounting entries of the sales, one entry a business day, in the form that French tax law asks for. */
export function fecFile(store: Store, restaurantId: string, days: Days, now: Date): Download {
  const { timeZone, dayStartMinutes } = businessSettings(store, restaurantId);
  const siren = (restaurantInfo(store, restaurantId).siret ?? "").replace(/\D/g, "").slice(0, 9);
  const last = days.to ?? businessDateOf(now, timeZone, dayStartMinutes);

  return new Download(
    `${siren}FEC${last.replaceAll("-", "")}.txt`,
    "text/plain; charset=utf-8",
    fecParts(store, restaurantId, days),
  );
}
