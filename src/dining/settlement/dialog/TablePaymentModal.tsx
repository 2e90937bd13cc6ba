import { TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { knowsAdditions } from "@/core/http/additions";
import { uuid } from "@/core/lib/ids";
import { isMoney, round2 } from "@/core/lib/money";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { formatMoney, tr, trPlural } from "@/i18n";
import { CashCalculatorModal } from "@/payments/cash/CashCalculatorModal";
import { SplitItemsSection } from "@/payments/split/SplitItemsSection";
import { cycleUnit, type SplitItem, withoutUnit } from "@/payments/split/splitPayment";
import { unpaidQuantity } from "@/tables/rules/lines";
import { givenLegs, legsInHand, returnedLegs, sumOfLegs } from "@/tables/rules/money";
import { givenTip, openTip } from "@/tables/rules/tips";
import type { PaymentLeg, TableLine, TableSession } from "@/tables/store/tableData";
import { tableLabel } from "@/tables/tableName";
import { DialogFrame, DialogHeader } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { MessagesAbout } from "@/ui/toasts";
import { payingTables } from "../service/oneAtATime";
import { type CategoryFilter, type CategoryPath, categoryTabCounts, matchesCategoryFilter } from "./categoryTabs";
import { GuestPays } from "./GuestPays";
import { PaymentCategoryTabs } from "./PaymentCategoryTabs";
import { ShareEqually } from "./ShareEqually";
import { entriesOf, type TakesMoney } from "./shares";
import { TableBillHeader } from "./TableBillHeader";
import { TableTipPicker } from "./TableTipPicker";
import { type PayerLoyalty, useGuestPart } from "./useGuestPart";
import type { PricedBill } from "./useTableBill";

export interface TablePaymentModalProps extends TakesMoney {
  session: TableSession;
  tableName: string;
  bill: PricedBill;
  imageOf: (productId: string) => string | null | undefined;
  categoryOf: (productId: string) => CategoryPath | undefined;
  /** Gets all that the table gives. */
  onTipChange: (tip: number) => void;
  /** Sends the kitchen what was put off until later. */
  onSendKept: (lines: readonly TableLine[]) => Promise<unknown>;
  onShowPayments: () => void;
  /** Null where the restaurant has no loyalty programme. */
  payerLoyalty: PayerLoyalty | null;
  onClose: () => void;
}

/** A plain server tells other tills of a table's cash alone. A waiters' table has a bill that tells of both. */
const isCardUntold = (session: TableSession): boolean =>
  !knowsAdditions() &&
  !session.externalBillIds?.length &&
  legsInHand(session).some(({ method }) => method === "COUNTER");

const productOf = ({ productId, menuItemId }: TableLine) => productId ?? menuItemId;

/** The bill of a table: each guest pays what they had, or a share of what is left. */
export function TablePaymentModal(props: TablePaymentModalProps) {
  const {
    session,
    tableName,
    bill,
    imageOf,
    categoryOf,
    onPay,
    onPayAmount,
    onTipChange,
    onSendKept,
    onShowPayments,
    payerLoyalty,
    onClose,
  } = props;
  const { figures } = bill;
  const canShare = useStore(businessStore, (state) => state.features.splitBill);
  const guest = useGuestPart({ session, totals: figures.totals, payerLoyalty, paysAll: !canShare, onPay });
  const [filter, setFilter] = useState<CategoryFilter>({ top: null, sub: null });
  const [isSharing, setSharing] = useState(false);
  const isPaying = useStore(payingTables, (state) => state.ids.includes(session.tableId));

  const [sharesId] = useState(uuid);
  const { guestPart } = session;
  const { lines, kept, units, selection, personLeft, legs } = guest;
  const leftToPay = Math.max(0, figures.left);
  const isNothingDue = !isMoney(figures.left);
  const isReady = !isPaying && bill.state !== "unread";
  const toSplitItem = (line: TableLine, quantity: number): SplitItem => ({
    cartId: line.id,
    name: line.name,
    price: line.originalPrice ?? line.price,
    quantity,
    ...(line.selectedOptions ? { selectedOptions: line.selectedOptions } : {}),
    ...(line.note ? { note: line.note } : {}),
    lineDiscount: line.lineDiscount ?? null,
    image: resolveApiImageUrl(imageOf(productOf(line))) ?? null,
  });
  const { tops, subs, active } = categoryTabCounts(
    lines.map((line) => ({
      path: categoryOf(productOf(line)),
      count: unpaidQuantity(line),
      selected: units[line.id] ?? 0,
    })),
    filter,
  );
  const shown = lines.filter((line) => matchesCategoryFilter(categoryOf(productOf(line)), active));

  if (guest.tender !== null)
    return <CashCalculatorModal total={guest.tender} onConfirm={guest.confirmCash} onCancel={guest.cancelCash} />;

  // Once all is paid, and only the server has to hear of it, the bill says so. It also has what a guest has given in
  // another window, or for a payment that was refused.
  if (isSharing && (isPaying || !(session.booking || (guestPart && guestPart.sharesId !== sharesId))))
    return (
      <ShareEqually
        session={session}
        figures={figures}
        items={lines.map((line) => toSplitItem(line, unpaidQuantity(line)))}
        sharesId={sharesId}
        isReady={isReady}
        onPay={onPay}
        onPayAmount={onPayAmount}
        onClose={() => setSharing(false)}
      />
    );

  // The guest has given all of it, and it is written down. With the server out of reach that may last: other customers
  // wait.
  const isHandedOver = !isMoney(personLeft) && guestPart !== undefined && !isPaying;
  // A part of this guest's money is in hand: whoever leaves now would forget it. "Annuler cette part" gives it back.
  const isHalfPaid = legs.length > 0 && !isNothingDue && !isHandedOver;

  return (
    <DialogFrame
      label={tr("Addition de la table")}
      height="tall"
      maxWidth="max-w-5xl"
      focus="dialog"
      data-toasts="foot"
      onDismiss={isHalfPaid || isPaying ? undefined : onClose}
    >
      <DialogHeader onClose={onClose} isBusy={isHalfPaid}>
        <div className="min-w-0 flex-1">
          <h2 className={cn(ds.text.dialogTitle, "truncate")}>
            {tr("Addition")} · {tableLabel(tableName)}
          </h2>
          <p className="truncate text-sm text-muted">
            {[
              session.couverts > 0 && trPlural(session.couverts, "{{n}} couvert", "{{n}} couverts"),
              session.servedBy && tr("Servi par {{p0}}", { p0: session.servedBy.name }),
            ]
              .filter(Boolean)
              .join(" · ")}
          </p>
        </div>
      </DialogHeader>
      <MessagesAbout ids={[session.tableId, ...session.orders.map(({ id }) => id)]} />
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto overscroll-contain md:flex-row md:overflow-hidden">
        <div className="p-4 md:min-h-0 md:flex-1 md:overflow-y-auto md:overscroll-contain">
          <SplitItemsSection
            items={shown.map((line) => toSplitItem(line, unpaidQuantity(line)))}
            title={tr("Articles à payer")}
            toolbar={<PaymentCategoryTabs tops={tops} subs={subs} active={active} onChange={setFilter} />}
            selected={units}
            {...(canShare
              ? {
                  hint: tr("Touchez les articles de cette personne"),
                  actions: (
                    <div className="flex">
                      {/* It has its place before: the sentence beside it would wrap, and move the dishes. */}
                      <POSButton
                        variant="ghost"
                        size="sm"
                        onClick={() => guest.choose({})}
                        className={cn("text-action-text", selection.length === 0 && "invisible")}
                      >
                        {tr("Effacer")}
                      </POSButton>
                      <POSButton
                        variant="ghost"
                        size="sm"
                        onClick={() =>
                          guest.choose({
                            ...units,
                            ...Object.fromEntries(shown.map((line) => [line.id, unpaidQuantity(line)])),
                          })
                        }
                        className="text-action-text"
                      >
                        {tr("Tout sélectionner")}
                      </POSButton>
                    </div>
                  ),
                  onSelect: (id: string) => guest.choose(cycleUnit(units, id, guest.leftOf(id))),
                  onUnselect: (id: string) => guest.choose(withoutUnit(units, id)),
                }
              : {})}
          />
        </div>

        {/* Loyalty grows with what the guest pays, and stands under the ways to pay it. On a phone so does the tip. */}
        <div className="flex flex-col gap-3 border-border p-4 *:shrink-0 max-md:border-t md:min-h-0 md:w-[24rem] md:shrink-0 md:overflow-y-auto md:overscroll-contain md:border-s">
          <TableBillHeader
            left={figures.left}
            paidSoFar={sumOfLegs(givenLegs(session))}
            paidShares={session.payments.length}
            isRestForHere={!isNothingDue && isCardUntold(session)}
            onShowPayments={onShowPayments}
          />
          {bill.state === "failed" && <UnreadBill problem={bill.problem} onRetry={bill.retry} />}
          {kept.length > 0 && (
            <KeptDishes
              count={kept.reduce((sum, line) => sum + unpaidQuantity(line), 0)}
              onSend={() => onSendKept(kept)}
            />
          )}
          {!session.booking && (
            <TableTipPicker
              tip={openTip(session)}
              servedBy={session.servedBy?.name}
              onChange={(tip) => onTipChange(round2(givenTip(session) + tip))}
            />
          )}
          {isNothingDue ? (
            <NothingDue
              toReturn={isMoney(-figures.left) ? returnedLegs(legsInHand(session), -figures.left) : []}
              isOnItsWay={session.booking !== undefined}
              disabled={!isReady || kept.length > 0}
              onSettle={() =>
                void onPay({
                  selection: entriesOf(Object.fromEntries(lines.map((line) => [line.id, unpaidQuantity(line)]))),
                  method: "COUNTER",
                  shown: figures.left,
                })
              }
            />
          ) : (
            <GuestPays
              guest={guest}
              leftToPay={leftToPay}
              payerLoyalty={payerLoyalty}
              isReady={isReady}
              isPaying={isPaying}
              hasKept={kept.length > 0}
              onShare={canShare ? () => setSharing(true) : undefined}
            />
          )}
        </div>
      </div>
    </DialogFrame>
  );
}

/** Whoever asks for the bill hears of them before any money is taken. */
function KeptDishes({ count, onSend }: { count: number; onSend: () => Promise<unknown> }) {
  const [isSending, setSending] = useState(false);

  const send = async () => {
    setSending(true);
    await onSend();
    setSending(false);
  };

  return (
    <div role="alert" className="flex flex-col gap-2 rounded-md bg-warning-solid/15 px-4 py-3 text-sm text-warning">
      <p>
        {trPlural(
          count,
          "{{n}} article « Plus tard » n’est pas encore parti en cuisine : il se paie une fois envoyé.",
          "{{n}} articles « Plus tard » ne sont pas encore partis en cuisine : ils se paient une fois envoyés.",
        )}
      </p>
      <POSButton variant="secondary" disabled={isSending} onClick={() => void send()}>
        {isSending ? tr("Envoi...") : tr("Envoyer en cuisine")}
      </POSButton>
    </div>
  );
}

const UnreadBill = ({ problem, onRetry }: { problem: string | undefined; onRetry: () => void }) => (
  <div
    role="alert"
    className="flex items-center gap-2 rounded-md bg-warning-solid/15 py-1 ps-3 pe-1 text-sm text-warning"
  >
    <TriangleAlert aria-hidden size={18} className="shrink-0" />
    <span className="min-w-0 flex-1 py-1">
      {problem
        ? tr("La table ne peut pas être soldée : {{p0}}", { p0: problem })
        : tr("Serveur injoignable : une personne peut payer sa part, mais la table ne peut pas être soldée.")}
    </span>
    <POSButton variant="ghost" size="sm" onClick={onRetry} className="shrink-0 text-warning">
      {tr("Réessayer")}
    </POSButton>
  </div>
);

function NothingDue({
  toReturn,
  isOnItsWay,
  disabled,
  onSettle,
}: {
  /** What was taken and is too much. */
  toReturn: readonly PaymentLeg[];
  isOnItsWay: boolean;
  disabled: boolean;
  onSettle: () => void;
}) {
  return (
    <div className="flex flex-col gap-3">
      {toReturn.length > 0 && (
        <div role="alert" className="rounded-md bg-error/10 px-4 py-3 text-error">
          <p className="font-semibold">
            {tr("{{p0}} de trop ont été reçus : rends-les avant de solder la table.", {
              p0: formatMoney(-sumOfLegs(toReturn)),
            })}
          </p>
          {toReturn.map(({ method, amount }) => (
            <p key={method}>
              {method === "CASH"
                ? tr("{{p0}} à rendre en espèces", { p0: formatMoney(-amount) })
                : tr("{{p0}} à rendre depuis le TPE externe", { p0: formatMoney(-amount) })}
            </p>
          ))}
        </div>
      )}
      {isOnItsWay && (
        <p className="rounded-md bg-warning-solid/15 px-4 py-3 text-warning">
          {tr("L’argent est reçu : il reste à l’enregistrer au serveur. Ne fais pas payer à nouveau.")}
        </p>
      )}
      <POSButton variant="action" size="lg" disabled={disabled} onClick={onSettle}>
        {tr("Solder la table à 0")}
      </POSButton>
    </div>
  );
}
