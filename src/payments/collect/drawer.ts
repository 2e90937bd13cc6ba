import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import type { PaymentDetails } from "@/core/payments/paymentDetails";
import { tr } from "@/i18n";
import { openCashDrawer } from "@/printing/service/cashDrawer";
import { isCashInvolved } from "./paymentDetails";

interface DrawerFor {
  method: string;
  details?: PaymentDetails | undefined;
  /** For the journal. */
  reason: string;
  orderId?: string;
  /** Where a failure is reported. */
  context: string;
  /** Nothing is said of a failure: whoever stands there sees that it stayed shut. */
  isQuiet?: boolean;
}

/** Opens the drawer when cash was taken, while everything else goes on. */
export function openDrawerForCash({ method, details, reason, orderId, context, isQuiet = false }: DrawerFor): void {
  if (!isCashInvolved(method, details)) return;
  void openCashDrawer(undefined, { source: "CASH_PAYMENT", reason, ...(orderId ? { orderId } : {}) }).catch(
    (error: unknown) => {
      reportError(context, error);
      if (!isQuiet) toast(tr("Tiroir caisse : ouverture echouee, ouvrir manuellement"), "error");
    },
  );
}
