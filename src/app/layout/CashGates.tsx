import { useState } from "react";
import { useLocation } from "react-router";
import { useStore } from "zustand";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { CashClosing } from "../cash/CashClosing";
import { CashOpeningDialog, useOpeningCount } from "../cash/CashOpeningDialog";
import { ZReminderBanner } from "../cash/ZReminderBanner";
import { useCashSessionQuestion, useMayAskForFloat } from "./openingReadiness";

const CASH_OPENING_PATHS = ["/", "/manual", "/tables"];

/** The screens that sell: they need an open drawer. */
export const isCashOpeningPath = (path: string): boolean =>
  CASH_OPENING_PATHS.includes(path) || path.startsWith("/tables/");

/** Lasts until the drawer is open, and keeps what was counted while the question gives way. */
function OpeningQuestion() {
  const count = useOpeningCount();
  const mayAsk = useMayAskForFloat();
  const { pathname } = useLocation();
  return mayAsk && isCashOpeningPath(pathname) ? <CashOpeningDialog {...count} /> : null;
}

/** Asks for the opening float before the first sale of a session. */
export function CashOpeningGate() {
  useCashSessionQuestion();
  const isOpen = useStore(cashSessionStore, (state) => state.session?.isOpen === true);
  const isClosingShown = useStore(cashSessionStore, (state) => state.zClosingShown);
  return isOpen || isClosingShown ? null : <OpeningQuestion />;
}

/** Reminds of a cash session that nobody has closed for a day. */
export function ZReminderGate() {
  const isOverdue = useStore(cashSessionStore, (state) => state.session?.isOpen === true && state.isOverdue());
  const [isClosingShown, setClosingShown] = useState(false);

  return (
    <>
      {isOverdue && <ZReminderBanner onOpenClosing={() => setClosingShown(true)} />}
      {/* Not the banner's own: it goes when the session closes, and the report is still to be read and printed. */}
      {isClosingShown && <CashClosing onClose={() => setClosingShown(false)} />}
    </>
  );
}
