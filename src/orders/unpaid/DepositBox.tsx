import { useId, useState } from "react";
import { useStore } from "zustand";
import { OutcomeUnknown } from "@/core/http/doOnce";
import { mayHaveBeenDone } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { leftToPay, owedFor } from "@/core/orders/owedFor";
import { usePermissions } from "@/core/permissions/usePermissions";
import { trainingGuard } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { openDrawerForCash } from "@/payments/collect/drawer";
import { createDeposit, getDeposits, refundDeposit } from "@/payments/credits/deposits";
import { openDrawerFirst } from "@/payments/session/openDrawerFirst";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { cn, ds, POSButton } from "@/ui/kit";
import { maxDepositFor, parseDepositAmount } from "./unpaidFigures";

/** Takes cash in advance on an order, or gives it back. */
export function DepositBox({ order }: { order: Order }) {
  const orderId = order.id;
  const { deposit } = owedFor(order);
  const id = useId();
  const [text, setText] = useState("");
  const [isBusy, setBusy] = useState(false);
  const takesCash = useStore(deviceSettingsStore, (state) => state.paymentMethods.cash);
  const mayReturn = usePermissions().can("refund") && deposit > 0;
  const most = maxDepositFor(leftToPay(order) ?? 0);
  const amount = parseDepositAmount(text);
  const isInvalid = text.trim() !== "" && (amount === undefined || amount > most);

  // What was typed has come into the books, or somebody else has changed them: it must not be taken once more.
  const [seen, setSeen] = useState(deposit);

  if (seen !== deposit) {
    setSeen(deposit);
    setText("");
  }

  const openDrawer = (reason: string, value: number) =>
    openDrawerForCash({
      method: "CASH",
      orderId,
      reason: `${reason} (${value.toFixed(2)})`,
      context: "deposit:openCashDrawer",
    });

  const run = async (work: () => Promise<string>, fallback: string) => {
    setBusy(true);
    const { addNotif } = notifStore.getState();

    try {
      addNotif(await work(), "success");
      setText("");
    } catch (error) {
      const isOpen = mayHaveBeenDone(error);
      // Called impossible, the customer would get back money that may be booked. An unknown outcome has told itself.
      if (!(error instanceof OutcomeUnknown))
        addNotif(apiErrorMessage(error, isOpen ? new OutcomeUnknown().message : fallback), "error");
      if (isOpen) await getDeposits([orderId]).catch(() => undefined);
    } finally {
      setBusy(false);
    }
  };

  const take = (value: number) => {
    if (trainingGuard()) return;
    void run(async () => {
      await createDeposit(orderId, value, [], deposit);
      openDrawer("Acompte encaisse", value);
      return tr("Acompte de {{p0}} encaissé", { p0: formatMoney(value) });
    }, tr("Acompte impossible"));
  };

  const giveBack = () => {
    if (trainingGuard()) return;
    void run(async () => {
      await refundDeposit(orderId, deposit);
      openDrawer("Acompte rendu", deposit);
      return tr("Acompte de {{p0}} rendu", { p0: formatMoney(deposit) });
    }, tr("Impossible de rendre l'acompte"));
  };

  if (!takesCash && !mayReturn) return null;

  return (
    <section aria-label={tr("Acompte")} className="rounded-md border border-border p-3">
      <h3 className="text-sm font-semibold">{tr("Acompte en espèces")}</h3>
      {takesCash && (
        <div className="mt-2 flex gap-2">
          <input
            type="text"
            inputMode="decimal"
            aria-label={tr("Montant de l'acompte")}
            aria-invalid={isInvalid}
            aria-describedby={isInvalid ? id : undefined}
            placeholder={most > 0 ? tr("Jusqu'à {{p0}}", { p0: formatMoney(most) }) : tr("Aucun acompte possible")}
            disabled={most === 0 || isBusy}
            value={text}
            onChange={(event) => setText(event.target.value)}
            className={cn(ds.form.input, "h-12 min-w-0 flex-1", isInvalid && "border-error")}
          />
          <POSButton
            variant="secondary"
            disabled={isBusy || amount === undefined || isInvalid}
            onClick={() => amount !== undefined && openDrawerFirst(() => take(amount))}
            className="px-4"
          >
            {tr("Encaisser")}
          </POSButton>
        </div>
      )}
      {isInvalid && (
        <p id={id} role="alert" className="mt-2 text-sm text-error">
          {tr("Le montant doit rester inférieur au reste dû.")}
        </p>
      )}
      {mayReturn && (
        <button
          type="button"
          disabled={isBusy}
          onClick={() => openDrawerFirst(giveBack)}
          className={cn(ds.button.base, ds.button.ghost, ds.focusRing, "mt-2 h-11 w-full text-sm")}
        >
          {tr("Rendre l'acompte (")}
          {formatMoney(deposit)})
        </button>
      )}
    </section>
  );
}
