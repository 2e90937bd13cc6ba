/*
 * Draws the cards of the zone overview: one for the customer receipt, one per zone, one to add a
 * zone, and a warning for a zone that has become redundant. The receipt and zone cards share the
 * same frame, Head and Line, so they read alike, and each is a single button that hands its click
 * to the parent. Zone data arrives already worded in a ZoneEntry, while the printers are read from
 * the stores. Nothing is changed here: every action leaves through a callback.
 */
import { CircleOff, Plus, Printer, ReceiptText, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { useStore } from "zustand";
import { withoutLabelMark } from "@/core/platform/printerAddress";
import { tr } from "@/i18n";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { cn, ds } from "@/ui/kit";
import { type Tone, ToneIcon } from "@/ui/settings";
import { printerLabel } from "../model/printerLabels";
import { knownPrinterName, type ZoneEntry, zoneTone } from "../model/zoneEntries";
import { usePrintersInUse } from "../usePrintersInUse";
import { zoneIcon } from "./zoneIcons";

/**
 * Size, spacing and focus shared by the filled cards and the dashed one. Colours are left out so
 * that each user can add its own without a clash.
 */
const card = "focus-halo flex min-h-36 flex-col gap-3 rounded-lg border p-4 text-start transition-colors";

/**
 * A fault changes the icon and the weight as well as the colour, so it can be told apart without
 * seeing colour.
 */
const Line = ({ isFault = false, children }: { isFault?: boolean; children: ReactNode }) => {
  const Icon = isFault ? TriangleAlert : Printer;

  return (
    <span className={cn("flex items-start gap-2 text-sm", isFault ? "font-semibold text-warning" : "text-muted")}>
      <Icon aria-hidden size={16} className="mt-0.5 shrink-0" />
      <span className="min-w-0 wrap-anywhere">{children}</span>
    </span>
  );
};

/**
 * Built from spans only, because it sits inside a button, where HTML does not allow block elements
 * such as div or p.
 */
function Head({
  tone,
  position,
  title,
  detail,
  chips = [],
}: {
  tone: Tone;
  /**
   * Left out by the receipt card, which then gets the receipt icon. The test is against undefined
   * and not for truth, so position 0 still gets its zone icon.
   */
  position?: number;
  title: string;
  detail: string;
  /**
   * Each text also serves as the React key, so the chips of one card must differ from each other.
   */
  chips?: readonly string[];
}) {
  return (
    <span className="flex items-start gap-3">
      <ToneIcon tone={tone} icon={position === undefined ? ReceiptText : zoneIcon(position)} />
      <span className="min-w-0 flex-1">
        <span className="block font-semibold wrap-anywhere text-main">{title}</span>
        <span className="block text-[13px] text-muted">{detail}</span>
      </span>
      {chips.map((chip) => (
        <span key={chip} className={cn(ds.badge.base, ds.badge.neutral)}>
          {chip}
        </span>
      ))}
    </span>
  );
}

const plainCard = cn(card, "border-border bg-surface can-hover:bg-surface-2");

export function TicketPrinterCard({ onOpen }: { onOpen: () => void }) {
  const { printerCaisse: path } = usePrintersInUse();
  const printers = useStore(knownPrintersStore, (state) => state.printers);

  // When no label can be made for the printer, the raw path is shown, so a printer that is set
  // never looks like a missing one.
  return (
    <button type="button" onClick={onOpen} className={plainCard}>
      <Head tone="reglages" title={tr("Ticket client")} detail={tr("Le ticket de caisse remis au client")} />
      {path ? (
        <Line>{tr("Imprimé sur {{p0}}", { p0: printerLabel(path, knownPrinterName(printers, path)) ?? path })}</Line>
      ) : (
        <Line isFault>{tr("Aucune imprimante : pas de ticket imprimé")}</Line>
      )}
    </button>
  );
}

export function ZoneCard({ entry, position, onOpen }: { entry: ZoneEntry; position: number; onOpen: () => void }) {
  const { printerCaisse: ticketPrinter } = usePrintersInUse();
  // The label mark is taken off the zone's path first, or a zone printing labels on the receipt
  // printer would not match it. A missing printer on either side gives false.
  const printsTickets =
    ticketPrinter !== null && entry.printerPath !== null && withoutLabelMark(entry.printerPath) === ticketPrinter;
  // Zero to two chips: a paused main zone shows both, an enabled ordinary zone shows none.
  const chips = [...(entry.isMain ? [tr("Principale")] : []), ...(entry.enabled ? [] : [tr("Bons en pause")])];

  // Being paused dims the card but is not a fault; only a missing printer label turns the line
  // into a warning.
  return (
    <button type="button" onClick={onOpen} className={cn(plainCard, !entry.enabled && "dimmed")}>
      <Head
        tone={zoneTone(position)}
        position={position}
        title={entry.name}
        detail={entry.categoriesLabel}
        chips={chips}
      />
      <span className="flex flex-col gap-1.5">
        <Line isFault={!entry.printerLabel}>
          {entry.printerLabel ? tr("Bon imprimé sur {{p0}}", { p0: entry.printerLabel }) : tr("Aucun bon imprimé")}
        </Line>
        <span className="ps-6 text-sm text-muted">{entry.servicesLabel}</span>
        {printsTickets && <span className="ps-6 text-sm text-muted">{tr("Sort aussi le ticket client")}</span>}
      </span>
    </button>
  );
}

export const NewZoneCard = ({ onClick }: { onClick: () => void }) => (
  <button
    type="button"
    onClick={onClick}
    className={cn(
      card,
      "items-center justify-center border-dashed border-light font-semibold text-action-text can-hover:bg-surface",
    )}
  >
    <Plus aria-hidden size={24} />
    {tr("Nouvelle zone")}
  </button>
);

/** A zone that only showed where receipts come out, from before receipts had a card. */
export function MirrorZoneWarning({ name, onRemove }: { name: string; onRemove: () => void }) {
  // The alert role lets screen readers announce the warning when it appears. The zone stays until
  // the button is pressed.
  return (
    <div
      role="alert"
      className="flex flex-wrap items-center gap-3 rounded-lg bg-warning-solid/15 px-4 py-3 text-sm text-warning"
    >
      <CircleOff aria-hidden size={18} className="shrink-0" />
      <p className="min-w-52 flex-1">
        {tr(
          "La zone « {{p0}} » ne sert qu’à montrer l’imprimante du ticket client. Le ticket a maintenant sa propre carte : réactivée, cette zone imprimerait toute la carte en double.",
          { p0: name },
        )}
      </p>
      <button
        type="button"
        onClick={onRemove}
        className="focus-halo min-h-11 rounded-md px-3 font-bold can-hover:underline"
      >
        {tr("Retirer cette zone")}
      </button>
    </div>
  );
}
