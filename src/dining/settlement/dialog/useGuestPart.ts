import { useState } from "react";
import { readDecimal, round2 } from "@/core/lib/money";
import { isRedeemStillValid, type LoyaltyShareLine } from "@/tables/rules/payerLoyalty";
import { unpaidQuantity } from "@/tables/rules/lines";
import { amountForPoints, amountForSelection, type SessionTotals } from "@/tables/rules/totals";
import type {
  LoyaltyRedeemChoice,
  PaymentLeg,
  PaymentSelectionEntry,
  TableLine,
  TablePayer,
  TableSession,
} from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { sumOfLegs } from "../rules/legs";
import type { PaymentOutcome, TableMethod, TablePayment } from "../service/payTable";

export interface PayerLoyalty {
  /** Who is proposed: the table's customer, until they have paid their share. */
  defaultPayer: TablePayer | null;
  shareKeyFor: (phone: string) => string;
}

interface GuestPartInput {
  session: TableSession;
  totals: SessionTotals;
  payerLoyalty: PayerLoyalty | null;
  /** Where bills are not shared, one person pays all that is left. */
  paysAll: boolean;
  onPay: (payment: TablePayment) => Promise<PaymentOutcome>;
}

type Units = Readonly<Record<string, number>>;
type TableLeg = PaymentLeg & { method: TableMethod };

const isTableLeg = (leg: PaymentLeg): leg is TableLeg => leg.method === "CASH" || leg.method === "COUNTER";

const digitsOf = (phone: string | undefined) => phone?.replace(/\D/g, "");

/** The guest being served: what they had, what loyalty takes off, and what they gave so far. */
export function useGuestPart({ session, totals, payerLoyalty, paysAll, onPay }: GuestPartInput) {
  // Whoever left the bill in the middle, or whose page was loaded anew, goes on with the same guest.
  const [{ guestPart }] = useState(session);
  const [chosenUnits, setUnits] = useState<Units>(guestPart?.units ?? {});
  const [legs, setLegs] = useState<readonly TableLeg[]>(guestPart?.legs.filter(isTableLeg) ?? []);
  /** Null while untouched: the next leg is then all that the guest still owes. */
  const [partText, setPartText] = useState<string | null>(null);
  const [tender, setTender] = useState<number | null>(null);
  const [isMixedOpen, setMixedOpen] = useState(false);
  const [payer, setPayer] = useState<TablePayer | null>(
    (guestPart ? guestPart.payer : payerLoyalty?.defaultPayer) ?? null,
  );
  const [chosenRedeem, setRedeem] = useState<LoyaltyRedeemChoice | null>(guestPart?.redeem ?? null);

  const unpaid = session.items.filter((line) => unpaidQuantity(line) > 0);
  // A card charged for a dish that the kitchen never heard of could not be booked.
  const kept = unpaid.filter(({ sent, isHeld }) => !sent && isHeld);
  const lines = unpaid.filter((line) => !kept.includes(line));

  const leftOf = (id: string): number => {
    const line = lines.find((candidate) => candidate.id === id);
    return line ? unpaidQuantity(line) : 0;
  };

  // Units may be paid or cancelled elsewhere while they are chosen here.
  const units: Units = Object.fromEntries(
    lines.map((line) => [
      line.id,
      paysAll ? unpaidQuantity(line) : Math.min(chosenUnits[line.id] ?? 0, unpaidQuantity(line)),
    ]),
  );
  const selected: Array<{ line: TableLine; quantity: number }> = lines
    .map((line) => ({ line, quantity: units[line.id] ?? 0 }))
    .filter(({ quantity }) => quantity > 0);
  const selection: PaymentSelectionEntry[] = selected.map(({ line, quantity }) => ({ itemId: line.id, quantity }));

  const asked = selection.length > 0 ? amountForSelection(session, totals, selection) : { amount: 0, settles: false };
  const { amount: personAmount, settles } = asked;
  const pointsAmount = amountForPoints(session, asked);
  const loyaltyLines: LoyaltyShareLine[] = selected.map(({ line, quantity }) => ({
    productId: line.productId ?? line.menuItemId,
    quantity,
    price: line.price,
    options: line.selectedOptions ?? [],
  }));
  const redeem = chosenRedeem && isRedeemStillValid(chosenRedeem, loyaltyLines, pointsAmount) ? chosenRedeem : null;
  const personPays = round2(Math.max(0, personAmount - (redeem?.value ?? 0)));
  const personLeft = round2(personPays - sumOfLegs(legs));
  const partAmount = partText === null ? personLeft : readDecimal(partText) || 0;
  const canPay = personAmount > 0.001 && !(settles && kept.length > 0);
  const canTakeLeg = canPay && partAmount > 0 && partAmount <= personLeft + 0.005;
  const nextLeg = round2(Math.min(partAmount, personLeft));

  const keep = (taken: readonly TableLeg[], chosen: Units = units) => {
    setLegs(taken);
    tableStore
      .getState()
      .noteGuestPart(session.tableId, taken.length > 0 ? { units: chosen, legs: taken, payer, redeem } : null);
  };

  const pay = async (taken: readonly TableLeg[], method: TableMethod) => {
    const loyalty =
      payer && payerLoyalty ? { payer, redeem, shareKey: payerLoyalty.shareKeyFor(payer.phone) } : undefined;

    // Whatever comes of it, the guest has handed this over: a refusal must not ask for it again.
    setLegs(taken);
    await onPay({ selection, method, legs: taken.length > 1 ? taken : undefined, loyalty, shown: personPays });
  };

  const addLeg = (method: TableMethod, amount: number) => {
    const taken = [...legs, { method, amount }];
    setPartText(null);
    if (personPays - sumOfLegs(taken) > 0.005) keep(taken);
    else void pay(taken, method);
  };

  const takeAmount = (method: TableMethod, amount: number) => {
    if (method === "CASH") setTender(amount);
    else addLeg(method, amount);
  };

  return {
    lines,
    /** Put off until later, and not to be paid before they are sent. */
    kept,
    leftOf,
    units,
    selected,
    selection,
    personAmount,
    pointsAmount,
    personPays,
    personLeft,
    legs,
    partText,
    setPartText,
    canPay,
    canTakeLeg,
    nextLeg,
    tender,
    isMixedOpen,
    payer,
    redeem,
    setRedeem,
    loyaltyLines,
    isTableCustomer: payer !== null && digitsOf(payer.phone) === digitsOf(payerLoyalty?.defaultPayer?.phone),
    setPayer,

    choose: (next: Units) => {
      setUnits(next);
      setPartText(null);
      if (legs.length > 0) keep(legs, next);
    },
    take: (method: TableMethod) => {
      if (canTakeLeg) takeAmount(method, nextLeg);
    },
    confirmCash: () => {
      if (tender !== null) addLeg("CASH", tender);
      setTender(null);
    },
    cancelCash: () => setTender(null),
    openMixed: () => {
      setPartText(null);
      setMixedOpen(true);
    },
    closeMixed: () => setMixedOpen(false),
    takeFirstOfMixed: (method: TableMethod, amount: number) => {
      setMixedOpen(false);
      setPartText(null);
      takeAmount(method, amount);
    },
    complete: () => {
      const last = legs.at(-1);
      if (last) void pay(legs, last.method);
    },
    abandon: () => {
      keep([]);
      setPartText(null);
    },
    payWithLoyalty: () => void pay([], "COUNTER"),
  };
}
