import { Check, Printer } from "lucide-react";
import { useRef, useState } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { reportError } from "@/core/errors/reportError";
import { authStore } from "@/core/session/authStore";
import { formatTime, tr } from "@/i18n";
import { dismissLateTicket, kitchenBacklogStore, printKitchenBacklog } from "@/kitchen/queue/kitchenBacklog";
import { dropTicketToCheck, type TicketToCheck, zonesOf } from "@/kitchen/queue/ticketsToCheck";
import { cn, POSButton } from "@/ui/kit";
import { useGaps } from "@/ui/page/useGaps";
import { ToSeeToSection } from "./ToSeeToSection";

interface Row {
  id: string;
  label: string;
  at: number;
  text: string;
  onNoted: () => void;
}

interface KitchenTicketsProps {
  rows: readonly Row[];
  canPrint: boolean;
}

function textToCheck(entry: TicketToCheck): string {
  if ("papers" in entry)
    return tr(
      "Imprimante sans confirmation ({{p0}}) : vérifie que le bon est sorti, sinon réimprime-le depuis la commande.",
      { p0: zonesOf(entry.papers) },
    );

  return entry.ticket.state.step === "doubted"
    ? tr("Peut-être déjà sorti : vérifie en cuisine avant de l'imprimer.")
    : tr("Jamais sorti : la caisse ne réessaie plus.");
}

/**
 * The kitchen tickets that did not come out, or may not have: shown until they are printed or somebody has taken note.
 */
export function useKitchenTickets(): KitchenTicketsProps {
  const restaurantId = useStore(authStore, (state) => state.user?.restaurantId);
  const { late, toCheck } = useStore(
    kitchenBacklogStore,
    useShallow((state) => state),
  );
  const isOurs = (ticket: { restaurantId: string | undefined }) =>
    !ticket.restaurantId || ticket.restaurantId === restaurantId;
  const lateRows = late.filter(isOurs).map((ticket): Row => ({
    id: ticket.orderId,
    label: ticket.label,
    at: ticket.firstFailedAt,
    text: tr("Pas encore sorti : la caisse réessaie toute seule."),
    onNoted: () => dismissLateTicket(ticket),
  }));
  const toCheckRows = toCheck.filter(isOurs).map((entry): Row => ({
    id: entry.id,
    label: entry.label,
    at: entry.at,
    text: textToCheck(entry),
    onNoted: () => dropTicketToCheck(entry.id),
  }));

  return {
    rows: [...lateRows, ...toCheckRows],
    canPrint: lateRows.length > 0 || toCheck.some((entry) => isOurs(entry) && "ticket" in entry),
  };
}

export function KitchenTickets({ rows, canPrint }: KitchenTicketsProps) {
  const [isBusy, setBusy] = useState(false);
  const section = useRef<HTMLElement>(null);
  const places = useGaps(rows, section);

  const print = async () => {
    setBusy(true);

    try {
      await printKitchenBacklog();
    } catch (error) {
      reportError("KitchenTickets:print", error);
    } finally {
      setBusy(false);
    }
  };

  return (
    <ToSeeToSection
      ref={section}
      title={tr("Bons de cuisine à vérifier")}
      hint={tr("Touche « C'est noté » quand la cuisine est prévenue : le bon ne sortira plus.")}
      action={
        canPrint && (
          <POSButton disabled={isBusy} onClick={() => void print()}>
            <Printer aria-hidden size={18} />
            {isBusy ? tr("Impression...") : tr("Imprimer maintenant")}
          </POSButton>
        )
      }
    >
      {places.map(({ id, label, at, text, onNoted, isGone }) => (
        <li key={id} className={cn("flex items-center gap-3 py-3", isGone && "invisible")}>
          <div className="min-w-0 flex-1">
            <p className="font-semibold break-words text-main">
              {label}{" "}
              <span className="font-normal text-muted tabular-nums">· {formatTime(new Date(at).toISOString())}</span>
            </p>
            <p className="text-sm text-muted">{text}</p>
          </div>
          <POSButton
            variant="secondary"
            size="sm"
            disabled={isBusy}
            onClick={onNoted}
            aria-label={`${tr("C'est noté")} — ${label}`}
            className="shrink-0"
          >
            <Check aria-hidden size={18} />
            {tr("C'est noté")}
          </POSButton>
        </li>
      ))}
    </ToSeeToSection>
  );
}
