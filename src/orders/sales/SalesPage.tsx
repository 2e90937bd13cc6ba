import { ArrowLeftRight, Clock, Percent, TicketPercent, TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useSearchParams } from "react-router";
import { useStore } from "zustand";
import type { PermissionKey } from "@/core/permissions/catalogue";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatDayAndTime, tr } from "@/i18n";
import { ZReportModal } from "@/payments/closing/ZReportModal";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { cn, ModuleHeader, PageBody, POSButton } from "@/ui/kit";
import { UnpaidOrdersTab } from "../unpaid/UnpaidOrdersTab";
import { CashControlsTab } from "./CashControlsTab";
import { CashMovementsTab } from "./CashMovementsTab";
import { CreditNotesTab } from "./CreditNotesTab";

const LOOKS_BACK: readonly PermissionKey[] = ["view_history", "view_reports"];

/** Each with the rights of which one opens it, as on the server. */
const tabs = () =>
  [
    {
      id: "credits",
      label: tr("Avoirs"),
      icon: <TicketPercent aria-hidden size={18} />,
      rights: ["process_payment", "issue_credit_note"] as readonly PermissionKey[],
    },
    {
      id: "controls",
      label: tr("Remises & remboursements"),
      icon: <Percent aria-hidden size={18} />,
      rights: LOOKS_BACK,
    },
    { id: "unpaid", label: tr("Impayés"), icon: <Clock aria-hidden size={18} />, rights: LOOKS_BACK },
    { id: "movements", label: tr("Mouvements"), icon: <ArrowLeftRight aria-hidden size={18} />, rights: LOOKS_BACK },
  ] as const;

/** Whether the till's drawer is open, and the way to count it. */
function SessionStrip() {
  const session = useStore(cashSessionStore, (state) => state.session);
  const isOverdue = useStore(cashSessionStore, (state) => state.isOverdue());
  const { can } = usePermissions();
  const [isCounting, setCounting] = useState(false);
  const isOpen = session?.isOpen === true;
  const mayCount = can("close_cash_session") || can("view_reports");

  return (
    <>
      <div className="flex min-h-11 flex-wrap items-center gap-3">
        <span aria-hidden className={cn("size-2.5 rounded-full", isOpen ? "bg-success-solid" : "bg-light")} />
        <p className="min-w-0 flex-1 text-sm">
          {isOpen ? (
            <>
              <strong className="font-semibold">{tr("Session ouverte")}</strong>{" "}
              <span className="text-muted">
                {tr("depuis le")} {formatDayAndTime(session.openedAt)}
              </span>
            </>
          ) : (
            tr("Aucune session de caisse ouverte")
          )}
        </p>
        {isOpen && mayCount && (
          <POSButton variant="secondary" size="sm" onClick={() => setCounting(true)} className="px-4">
            {tr("Compter la caisse")}
          </POSButton>
        )}
      </div>
      {isOverdue && (
        <p role="status" className="flex gap-2 rounded-lg bg-warning-solid/15 px-4 py-3 text-sm text-warning">
          <TriangleAlert aria-hidden size={18} className="mt-0.5 shrink-0" />
          <span>
            <strong>{tr("ATTENTION")}</strong> ·{" "}
            {tr(
              "La session est ouverte depuis plus de 24 h. Pensez à compter la caisse puis à effectuer la clôture (bouton Clôture en haut).",
            )}
          </span>
        </p>
      )}
      {isCounting && <ZReportModal onClose={() => setCounting(false)} />}
    </>
  );
}

/** Credit notes, what was given away, what is owed, and the cash in the drawer. */
export function SalesPage() {
  const [query, setQuery] = useSearchParams();
  const { can } = usePermissions();
  const all = tabs().filter(({ rights }) => rights.some(can));
  const active = (all.find(({ id }) => id === query.get("tab")) ?? all[0])?.id;

  return (
    <div className="flex h-full flex-col bg-background text-main">
      <ModuleHeader
        title={tr("Ventes")}
        settings="ventes"
        tabs={all}
        active={active ?? "credits"}
        onChange={(tab) => setQuery({ tab })}
      />
      {active === "unpaid" ? (
        <UnpaidOrdersTab />
      ) : (
        <PageBody key={active} className="*:max-w-7xl">
          {active === "movements" && <SessionStrip />}
          {active === "credits" && <CreditNotesTab />}
          {active === "controls" && <CashControlsTab />}
          {active === "movements" && <CashMovementsTab />}
        </PageBody>
      )}
    </div>
  );
}
