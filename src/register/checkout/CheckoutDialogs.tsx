import { LoaderCircle } from "lucide-react";
import { useEffect } from "react";
import { useStore } from "zustand";
import { reportError } from "@/core/errors/reportError";
import { round2 } from "@/core/lib/money";
import { tr } from "@/i18n";
import { CashCalculatorModal } from "@/payments/cash/CashCalculatorModal";
import { unknownChargeStore } from "@/payments/collect/card/chargeCard";
import { useOpenPayment } from "@/payments/collect/taking";
import { paysRestOfDeposit } from "@/payments/credits/besideDeposit";
import { CustomerModal } from "@/payments/customer/CustomerModal";
import { SPLIT_METHODS } from "@/payments/split/splitMethods";
import { integratedCardStatusLabel, isIntegratedCardReady, tpeStatusStore } from "@/payments/terminal/tpeStatus";
import { DialogFrame, LazyDialog, PromptDialog } from "@/ui/dialogs";
import { POSButton } from "@/ui/kit";
import { guardedNavigate } from "@/ui/unsaved";
import { CartStore, useCartTotals } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { withComboDishes } from "../combos/comboSteps";
import { askGuestFor } from "../display/cartOnDisplay";
import { editingOrderStore } from "../editing/editingOrderStore";
import { mealVoucherDialog, splitPaymentDialog } from "../lazyParts";
import { tipBefore, useCheckoutAmounts } from "./checkoutAmounts";
import { type CheckoutDialog, checkoutStore, closeCheckoutDialogs } from "./checkoutStore";
import { EarlierPaymentDialog } from "./dialogs/EarlierPaymentDialog";
import { PaymentModal } from "./dialogs/PaymentModal";
import { hasEarlierPayment } from "./earlier/earlierPayment";
import { resumeSales } from "./earlier/resumeSales";
import {
  confirmCash,
  confirmMealVoucher,
  confirmSplit,
  handlePaymentChoice,
  splitFromItem,
} from "./handlePaymentChoice";
import { payLater } from "./payLater";
import { openPayment } from "./paymentGuard";
import { sharedBill, useSplitNotes } from "./sharedBill";
import { unusedCreditNoteText } from "./unpaidOrder";

const REASON_LENGTH = 120;

/** Every outcome is told by the payment itself; what still fails is a fault of the till. */
const run = (payment: Promise<void>): void =>
  void payment.catch((error: unknown) => reportError("ManualOrderPage:payment", error));

function OpenDialog({ dialog }: { dialog: CheckoutDialog }) {
  const { tip, setTip, setSplit } = useStore(CartStore);
  const splitNotes = useSplitNotes();
  const { lines } = useCartTotals();
  const combos = useStore(catalogStore, (state) => state.combos);
  const items = withComboDishes(lines, combos);
  const { restToPay, toReturn, deposit } = useCheckoutAmounts();
  const givenTip = useStore(editingOrderStore, tipBefore);
  const isProcessing = useStore(checkoutStore, (state) => state.isProcessing);
  const splitFromId = useStore(checkoutStore, (state) => state.splitFromId);
  const status = useStore(tpeStatusStore, (state) => state.status);
  const terminal = {
    integratedCardReady: isIntegratedCardReady(status),
    integratedCardLabel: integratedCardStatusLabel(status),
  };

  switch (dialog) {
    case "next":
      return (
        <DialogFrame
          label={tr("Encaisser")}
          maxWidth="max-w-5xl"
          height="tall"
          focus="dialog"
          onEscape={closeCheckoutDialogs}
        >
          <div role="status" className="flex flex-1 flex-col items-center justify-center gap-3 font-semibold">
            <LoaderCircle aria-hidden size={32} className="animate-spin text-action-text" />
            {tr("Traitement en cours...")}
          </div>
          <POSButton variant="secondary" onClick={closeCheckoutDialogs} className="m-3 self-end">
            {tr("Annuler")}
          </POSButton>
        </DialogFrame>
      );

    case "payment":
      return (
        <PaymentModal
          cartItems={items}
          cartTotal={restToPay}
          toReturn={toReturn}
          tip={round2(Math.max(0, tip - givenTip))}
          isProcessing={isProcessing}
          {...terminal}
          onTipChange={(own) => setTip(round2(givenTip + own))}
          onPaymentChoice={(method) => run(handlePaymentChoice(method))}
          onPayLater={() => guardedNavigate(() => checkoutStore.setState({ isPayLaterOpen: true }))}
          onSplitFromItem={(cartId) => run(splitFromItem(cartId))}
          onCancel={closeCheckoutDialogs}
        />
      );

    case "split-payment": {
      const cancel = () => {
        setSplit(null);
        closeCheckoutDialogs();
      };

      return (
        <LazyDialog
          component={splitPaymentDialog}
          title={tr("Paiement séparé")}
          onClose={cancel}
          props={{
            ...sharedBill(items),
            cartTotal: round2(restToPay + deposit),
            paidBefore: deposit,
            tip,
            isProcessing,
            ...terminal,
            ...(deposit > 0 ? { methods: SPLIT_METHODS.filter(paysRestOfDeposit) } : {}),
            initialSelectedId: splitFromId,
            ...splitNotes,
            onAsked: askGuestFor,
            onConfirm: (payments) => run(confirmSplit(payments)),
          }}
        />
      );
    }

    case "meal-voucher":
      return (
        <LazyDialog
          component={mealVoucherDialog}
          title={tr("Ticket restaurant")}
          onClose={closeCheckoutDialogs}
          props={{
            total: restToPay,
            ...terminal,
            onConfirm: (complement) => run(confirmMealVoucher(complement)),
          }}
        />
      );
    default:
      return (
        <CashCalculatorModal
          total={restToPay}
          onConfirm={(given) => run(confirmCash(given))}
          onCancel={closeCheckoutDialogs}
        />
      );
  }
}

/** Says that a payment is under way. The next order may be rung up meanwhile, so it covers nothing. */
function PaymentUnderWay() {
  return (
    <div role="status" className="pointer-events-none fixed inset-x-0 top-20 z-40 flex justify-center px-4">
      <p className="flex items-center gap-3 rounded-full bg-primary px-5 py-3 font-semibold text-background shadow-float [animation-delay:400ms] [animation-fill-mode:backwards] animate-fade-in">
        <LoaderCircle aria-hidden size={20} className="animate-spin" />
        {tr("Traitement en cours...")}
      </p>
    </div>
  );
}

/** Who pays another time must be known: the customer is asked for first, the reason after. */
function PayLaterDialogs() {
  const hasCustomer = useStore(CartStore, (state) => state.customer !== null);
  const creditNote = useStore(CartStore, (state) => state.creditNote);
  const { creditNoteApplied } = useCheckoutAmounts();
  const close = () => checkoutStore.setState({ isPayLaterOpen: false });

  if (!hasCustomer) {
    return (
      <CustomerModal
        customer={null}
        onChange={(customer) => CartStore.getState().setCustomer(customer)}
        // A choice closes it as well, and the question for the reason takes its place.
        onClose={() => CartStore.getState().customer === null && close()}
      />
    );
  }

  return (
    <PromptDialog
      isOpen
      title={tr("Payer plus tard")}
      message={creditNote && creditNoteApplied > 0 ? unusedCreditNoteText(creditNote.code) : undefined}
      fields={[{ key: "reason", label: tr("Raison (facultatif)"), placeholder: tr("Ex. CB refusée, repassera") }]}
      confirmText={tr("Remettre la commande")}
      onConfirm={({ reason = "" }) => {
        close();
        run(payLater(reason.trim().slice(0, REASON_LENGTH) || undefined));
      }}
      onCancel={close}
    />
  );
}

/** Every dialog of a payment, shown while `checkoutStore` says that it is open. The register page places it once. */
export function CheckoutDialogs() {
  const dialog = useStore(checkoutStore, (state) => state.dialog);
  const isPayLaterOpen = useStore(checkoutStore, (state) => state.isPayLaterOpen);
  const isAskingTerminal = useStore(unknownChargeStore, (state) => state.charge !== null);
  const isProcessing = useStore(checkoutStore, (state) => state.isProcessing);

  useOpenPayment(dialog !== null || isPayLaterOpen || isProcessing);

  useEffect(() => {
    void resumeSales();
    // The page was left or reloaded after some of the guests had paid: the others are asked for their part.
    if (CartStore.getState().split && !hasEarlierPayment()) openPayment();
  }, []);

  return (
    <>
      {dialog && <OpenDialog dialog={dialog} />}
      {isPayLaterOpen && <PayLaterDialogs />}
      <EarlierPaymentDialog />
      {isProcessing && !dialog && !isAskingTerminal && <PaymentUnderWay />}
    </>
  );
}
