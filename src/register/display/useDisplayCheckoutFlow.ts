import { useCallback, useEffect, useRef } from "react";
import { businessStore } from "@/core/business/businessStore";
import { onDisplayAction } from "@/core/display/displayTransport";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { customerDisplayFlowStore } from "./customerDisplayFlowStore";
import { parseFlowAnswer } from "./displaySteps";

interface CheckoutFlowInputs {
  /** The payment dialog is open. */
  isPaymentOpen: boolean;
  /** It is, or one of the dialogs after it, or the payment is under way. */
  isPaying: boolean;
  /** The customer says that something in the order is wrong. */
  onReportError: () => void;
}

/**
 * Binds the customer's questions to the register page. Mount it once; call `start` when the pay button opens the
 * payment dialog. The choice of a payment finishes the questions itself, before it closes the dialog.
 */
export function useDisplayCheckoutFlow({ isPaymentOpen, isPaying, onReportError }: CheckoutFlowInputs): {
  start: () => void;
} {
  const reportError = useRef(onReportError);
  useEffect(() => {
    reportError.current = onReportError;
  });

  useEffect(() => {
    const { handleAction, stop } = customerDisplayFlowStore.getState();
    const stopListening = onDisplayAction((message) => {
      const answer = parseFlowAnswer(message);
      if (answer) handleAction(answer);
    });

    return () => {
      stopListening();
      stop();
    };
  }, []);

  // An invitation to pay outlives the choice of a payment, but not a payment that is given up.
  useEffect(() => {
    const { step, stop } = customerDisplayFlowStore.getState();
    if (step === "done" ? !isPaying : !isPaymentOpen) stop();
  }, [isPaymentOpen, isPaying]);

  const start = useCallback(() => {
    void customerDisplayFlowStore.getState().start({
      // An order under edit keeps its customer: a number typed now would earn nothing.
      loyaltyEnabled: businessStore.getState().features.loyalty && editingOrderStore.getState().editingOrder === null,
      tipEnabled: deviceSettingsStore.getState().customerDisplayTip,
      onReportError: () => reportError.current(),
    });
  }, []);

  return { start };
}
