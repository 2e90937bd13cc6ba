import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { useStore } from "zustand";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { floatQuestionStore } from "@/payments/session/openDrawerFirst";
import { usePageMark } from "@/ui/page/usePageMark";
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
  const isPaymentWaiting = useStore(floatQuestionStore, ({ payment }) => payment !== undefined);
  const isGate = isCashOpeningPath(pathname);
  usePageMark("gate", mayAsk && isGate);

  useEffect(() => {
    if (!mayAsk) return undefined;
    floatQuestionStore.setState({ isPossible: true });

    return () => {
      const { payment } = floatQuestionStore.getState();
      floatQuestionStore.setState({ isPossible: false, payment: undefined });
      // Otherwise the page was left, or the server: whoever still wants the money presses again.
      if (cashSessionStore.getState().session?.isOpen) payment?.();
    };
  }, [mayAsk, pathname]);

  if (!mayAsk) return null;
  if (isGate) return <CashOpeningDialog {...count} />;

  const leave = () => floatQuestionStore.setState({ payment: undefined });
  return isPaymentWaiting ? <CashOpeningDialog {...count} onLeave={leave} /> : null;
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
