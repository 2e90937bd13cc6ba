import { isTold, toast } from "@/core/notify/notifStore";
import { printerErrorMessage } from "@/core/payments/paymentRules";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { tr } from "@/i18n";
import { askForPaper, endQuestion, leftPapers, type OpenPaper, type PaperKind } from "./openPapers";
import { retryPrint } from "./printResult";
import { printReceipt, printSimplifiedReceipt } from "./receipts";
import { printPaymentSlip } from "./tablePrints";

const PRINTS = { detailed: printReceipt, simplified: printSimplifiedReceipt, slip: printPaymentSlip } satisfies Record<
  PaperKind,
  unknown
>;

const print = ({ kind, args }: OpenPaper): Promise<void> =>
  retryPrint(() => (PRINTS[kind] as (...args: readonly unknown[]) => Promise<void>)(...args));

/**
 * Leaves it to the person at the till, who sees the printer. The paper is kept until they have pressed or noted the
 * message.
 */
function tell(paper: OpenPaper, message: string): void {
  const { id } = paper;
  askForPaper(paper);
  const printAnew = () =>
    void print(paper).catch((error: unknown) =>
      tell(paper, tr("Ticket {{p0}} non imprimé : {{p1}}", { p0: paper.label, p1: printerErrorMessage(error) })),
    );

  toast(message, "warning", {
    about: id,
    action: { label: tr("Imprimer"), run: printAnew },
    onClosed: () => endQuestion(id),
  });
}

async function resume(paper: OpenPaper): Promise<void> {
  if (isTold(paper.id)) return;
  const isNotKnown = tr("Le ticket {{p0}} s'imprimait au rechargement de la page : vérifiez s'il est sorti.", {
    p0: paper.label,
  });

  // Only a printer program that knows its tickets again can be asked a second time.
  if (!paper.hasFailed && (paper.isDoubted || !getDesktopShell()?.printer?.remembersPrints))
    return tell(paper, isNotKnown);

  try {
    await print(paper);
  } catch (error) {
    tell(paper, tr("Ticket {{p0}} non imprimé : {{p1}}", { p0: paper.label, p1: printerErrorMessage(error) }));
  }
}

const LOOK_AGAIN_MS = 30_000;

/**
 * Brings out what customers were to get from pages that are gone, each once; where that cannot be known, somebody is
 * asked.
 */
export async function resumePapers(): Promise<void> {
  const { left, isSomeBusy } = leftPapers();
  if (isSomeBusy) setTimeout(() => void resumePapers(), LOOK_AGAIN_MS);
  await Promise.all(left.map(resume));
}
