import { ArrowLeftRight, LockKeyhole } from "lucide-react";
import { useState } from "react";
import { useStore } from "zustand";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { LazyDialog } from "@/ui/dialogs";
import { cn } from "@/ui/kit";
import { useOwnerAccess } from "../access/useOwnerAccess";
import { CashClosing } from "../cash/CashClosing";
import { FRAME_PARTS } from "../layout/pages";
import { headerButton } from "./headerStyles";

/** Cash in and out of the drawer, and the closing of the session. Both may ask for the owner's code. */
export function CashButtons() {
  const isOpen = useStore(cashSessionStore, (state) => state.session?.isOpen === true);
  const { can } = usePermissions();
  const { requestOwnerAccess, ownerAccessModal } = useOwnerAccess();
  const [shown, setShown] = useState<"movement" | "closing" | null>(null);
  const close = () => setShown(null);

  const mayClose = can("close_cash_session") || can("view_reports");
  const openMovement = () =>
    requestOwnerAccess(
      () => setShown("movement"),
      tr("Code patron requis"),
      tr("Entrez le code patron pour enregistrer un mouvement de caisse."),
    );
  const openClosing = () =>
    requestOwnerAccess(
      () => setShown("closing"),
      tr("Code patron requis"),
      tr("Entrez le code patron pour acceder a la cloture de caisse."),
    );

  return (
    <>
      {isOpen && can("cash_movements") && (
        <button
          type="button"
          title={tr("Mouvement")}
          onClick={openMovement}
          className={cn(headerButton, "text-main can-hover:bg-surface-2")}
        >
          <ArrowLeftRight aria-hidden size={18} />
          <span className="max-2xl:sr-only">{tr("Mouvement")}</span>
        </button>
      )}
      {isOpen && mayClose && (
        <button
          type="button"
          title={tr("Cloture")}
          onClick={openClosing}
          className={cn(headerButton, "text-error can-hover:bg-error/10")}
        >
          <LockKeyhole aria-hidden size={18} />
          <span className="max-2xl:sr-only">{tr("Cloture")}</span>
        </button>
      )}
      {shown === "movement" && (
        <LazyDialog component={FRAME_PARTS.cashMovement} title={tr("Mouvement d'espèces")} onClose={close} />
      )}
      {shown === "closing" && <CashClosing onClose={close} />}
      {ownerAccessModal}
    </>
  );
}
