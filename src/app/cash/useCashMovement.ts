import { useState } from "react";
import { useStore } from "zustand";
import { addCashMovement, fetchCashMovements } from "@/core/cash/cashService";
import type { CashMovement, CashMovementType } from "@/core/cash/reports";
import { round2 } from "@/core/lib/money";
import { notifStore } from "@/core/notify/notifStore";
import { trainingGuard } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { openCashDrawer } from "@/printing/service/cashDrawer";
import { useLoaded } from "@/ui/page/useLoaded";
import { CASH_MOVEMENT_REASONS, cashMovementReasonText } from "./cashMovements";

/** The movements of the open session, and the one that is being entered. */
export function useCashMovement() {
  const openedAt = useStore(cashSessionStore, (state) => (state.session?.isOpen ? state.session.openedAt : undefined));
  const { value: known = [] } = useLoaded(openedAt ?? "", async () =>
    openedAt ? (await fetchCashMovements(openedAt)).movements : [],
  );
  const [added, setAdded] = useState<CashMovement[]>([]);
  const [type, setType] = useState<CashMovementType>("OUT");
  const [reason, setReason] = useState<string>(CASH_MOVEMENT_REASONS.OUT[0]);
  const [amount, setAmount] = useState("");
  const [note, setNote] = useState("");
  const [isSaving, setSaving] = useState(false);

  const chooseType = (next: CashMovementType) => {
    setType(next);
    setReason(CASH_MOVEMENT_REASONS[next][0]);
  };

  const save = async () => {
    const value = round2(Number(amount));
    if (!(value > 0) || trainingGuard()) return;

    const { addNotif } = notifStore.getState();
    const text = cashMovementReasonText(reason, note);
    setSaving(true);

    try {
      const { movement } = await addCashMovement({ type, amount: value, reason: text });
      setAdded((current) => [movement, ...current]);
      setAmount("");
      setNote("");
      addNotif(
        type === "IN"
          ? tr("+{{p0}} ajoute au fond", { p0: formatMoney(value) })
          : tr("-{{p0}} retire du fond", { p0: formatMoney(value) }),
        "info",
      );
      // The money is accounted for either way: a drawer that stays shut has its key.
      if (type === "OUT")
        openCashDrawer(undefined, { source: "CASH_MOVEMENT", reason: `Sortie de caisse : ${text}` }).catch(
          () => undefined,
        );
    } catch {
      addNotif(tr("Erreur lors de l'enregistrement"), "error");
    } finally {
      setSaving(false);
    }
  };

  // A slow list must not take a new movement off the screen: it would be entered again.
  const movements = [...added.filter(({ id }) => !known.some((movement) => movement.id === id)), ...known];
  const canSave = !isSaving && Boolean(Number(amount));
  return { movements, type, chooseType, reason, setReason, amount, setAmount, note, setNote, isSaving, canSave, save };
}
