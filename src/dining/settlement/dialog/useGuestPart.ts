import { useRef, useState } from "react";
import { isLess, isMoney, readDecimal, round2 } from "@/core/lib/money";
import { notifStore } from "@/core/notify/notifStore";
import { tellChange } from "@/payments/collect/messages/tellReturn";
import { unpaidQuantity } from "@/tables/rules/lines";
import { sumOfLegs } from "@/tables/rules/money";
import { isRedeemStillValid, type LoyaltyShareLine, shareBeforePayment } from "@/tables/rules/payerLoyalty";
import { joinedPart } from "@/tables/rules/sessions";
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
import { toReturn } from "@/tables/sync/paidElsewhere";
import type { PaymentOutcome, TableMethod, TablePayment } from "../service/charge";
import { oneAtATime, payingTables } from "../service/oneAtATime";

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
  // What a guest has given is the table's: whoever left the bill in the middle, loaded the page anew or has another
  // window open goes on with the same guest.
  const { tableId, guestPart } = session;
  const legs = guestPart?.legs.filter(isTableLeg) ?? [];
  const [freeUnits, setUnits] = useState<Units>(guestPart?.units ?? {});
  const chosenUnits = guestPart?.units ?? freeUnits;
  /** Null while untouched: the next leg is then all that the guest still owes. */
  const [partText, setPartText] = useState<string | null>(null);
  const [tender, setTender] = useState<number | null>(null);
  const [isMixedOpen, setMixedOpen] = useState(false);
  const [freePayer, setPayer] = useState<TablePayer | null>(
    (guestPart ? guestPart.payer : payerLoyalty?.defaultPayer) ?? null,
  );
  const payer = guestPart ? (guestPart.payer ?? null) : freePayer;
  const [freeRedeem, setRedeem] = useState<LoyaltyRedeemChoice | null>(guestPart?.redeem ?? null);
  const chosenRedeem = guestPart ? (guestPart.redeem ?? null) : freeRedeem;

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

  // With every dish paid, a tip or what one of them cost more afterwards may still be owed.
  const isAsked = selection.length > 0 || unpaid.length === 0;
  const asked = isAsked ? amountForSelection(session, totals, selection) : { amount: 0, settles: false };
  // While the guest's payment is on its way, what they use is off the bill already.
  const share = isAsked ? shareBeforePayment(session, payer) : undefined;
  const personAmount = round2(asked.amount + (share?.redeemValue ?? 0));
  const pointsAmount = amountForPoints(session, { ...asked, amount: personAmount });
  const loyaltyLines: LoyaltyShareLine[] = selected.map(({ line, quantity }) => ({
    productId: line.productId ?? line.menuItemId,
    quantity,
    price: line.price,
    options: line.selectedOptions ?? [],
  }));
  const redeem = chosenRedeem && isRedeemStillValid(chosenRedeem, loyaltyLines, pointsAmount) ? chosenRedeem : null;
  const personPays = round2(Math.max(0, personAmount - (share?.redeemValue ?? redeem?.value ?? 0)));
  const personLeft = round2(personPays - sumOfLegs(legs));
  const partAmount = partText === null ? personLeft : readDecimal(partText) || 0;
  const canPay = isMoney(personAmount) && !(asked.settles && kept.length > 0);
  const canTakeLeg = canPay && partAmount > 0 && !isLess(personLeft, partAmount);
  const nextLeg = round2(Math.min(partAmount, personLeft));
  // While it is counted, another till may take the money of some of these dishes.
  const tenderLeft = tender === null ? null : round2(Math.max(0, Math.min(tender, personLeft)));

  /** What the guest gets back of the cash. */
  const change = useRef(0);
  const { changeGuestPart } = tableStore.getState();

  const pay = async (taken: readonly TableLeg[], method: TableMethod) => {
    // The drawer opens now, whatever the guest had given before.
    tellChange(round2(change.current));
    change.current = 0;
    const loyalty =
      payer && payerLoyalty ? { payer, redeem, shareKey: payerLoyalty.shareKeyFor(payer.phone) } : undefined;

    await onPay({
      selection,
      method,
      legs: taken.length > 1 ? taken : undefined,
      loyalty,
      shown: personPays,
      isNoted: true,
    });
  };

  const addLeg = (method: TableMethod, amount: number) => {
    const given = { units, legs: [{ method, amount }], payer, redeem };
    const taken = [...legs, { method, amount }];
    setPartText(null);
    // Whatever comes of it, the guest has handed this over: a refusal must not ask for it again.
    let isAlone = true;
    changeGuestPart(tableId, (part) => {
      // Taken in another window at this moment, it is on the screen in the next one.
      isAlone = (part?.legs.length ?? 0) === legs.length;
      return part ? joinedPart(part, given) : given;
    });
    if (isAlone && !isLess(sumOfLegs(taken), personPays)) void pay(taken, method);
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
    tender: tenderLeft,
    isMixedOpen,
    payer,
    redeem,
    setRedeem,
    loyaltyLines,
    isTableCustomer: payer !== null && digitsOf(payer.phone) === digitsOf(payerLoyalty?.defaultPayer?.phone),
    setPayer,

    choose: (next: Units) => {
      // What is being paid for stays as it is, or the next guest would find it chosen.
      if (payingTables.getState().ids.includes(tableId)) return;
      setUnits(next);
      setPartText(null);
      changeGuestPart(tableId, (part) => part && { ...part, units: next });
    },
    take: (method: TableMethod) => {
      if (canTakeLeg) takeAmount(method, nextLeg);
    },
    confirmCash: (given: number) => {
      setTender(null);
      if (!tenderLeft) return;
      change.current += given - tenderLeft;
      addLeg("CASH", tenderLeft);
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
    // Money that is being booked, here or in another window, is not given back.
    abandon: () =>
      void oneAtATime(tableId, async () => {
        // After an outage a message says that it counts as received.
        if (guestPart?.isLast) notifStore.getState().settleNotif(toReturn(session));
        changeGuestPart(tableId, () => null);
        setPartText(null);
        change.current = 0;
      }),
    payWithLoyalty: () => void pay([], "COUNTER"),
  };
}
