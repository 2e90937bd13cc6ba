import { useRef } from "react";
import { useStore } from "zustand";
import { formatDiscountLabel } from "@/core/orders/discount";
import type { SelectedOption } from "@/core/orders/order";
import { optionSummaryText } from "@/core/orders/texts/optionText";
import { currencySymbol, formatTime, tr } from "@/i18n";
import { openUnitsStore } from "@/kitchen/table/tableSends";
import { CartItemCard } from "@/register/cart/CartItemCard";
import { cartLineViewModel } from "@/register/cart/lines/cartLineViewModel";
import { EditOptions } from "@/register/cart/lines/EditOptions";
import { TWO_LINES, wordActionClass } from "@/register/cart/lines/lineActionClass";
import { LINE_ICONS } from "@/register/cart/lines/lineIcons";
import { LineNoteEditor } from "@/register/cart/lines/LineNoteEditor";
import { LineQuantity } from "@/register/cart/lines/LineQuantity";
import { useShownWhenChanged } from "@/register/cart/lines/useShownWhenChanged";
import { unpaidQuantity } from "@/tables/rules/lines";
import type { TableLine } from "@/tables/store/tableData";
import { cn, ds } from "@/ui/kit";
import type { Placed } from "@/ui/page/useGaps";

export interface TableLineCardProps {
  line: Placed<TableLine>;
  shortage?: string | undefined;
  isNoteOpen: boolean;
  /** Missing for a product that the menu no longer has. */
  onShowInfo?: (() => void) | undefined;
  onLess: () => void;
  onMore: () => void;
  onToggleNote: () => void;
  onToggleHold: () => void;
  onNoteChange: (note: string) => void;
  /** The rest is there only for lines and people that may do it. */
  onCancel?: (() => void) | undefined;
  onTransfer?: (() => void) | undefined;
  onDiscount?: (() => void) | undefined;
  onEditOptions?: (() => void) | undefined;
  onDiscardModification?: (() => void) | undefined;
  onCall?: (() => void) | undefined;
}

type Tone = "modification" | "sent" | "held" | "new";

const CHIPS: Readonly<Record<Tone, string>> = {
  modification: "bg-warning-solid text-varno-green-900",
  sent: ds.badge.success,
  held: ds.badge.warning,
  new: "bg-info/10 text-info",
};

/** When the kitchen is told to make it, without anybody having to think of it. */
function timeText({ sent, orderedAt, wantedIn = 0 }: TableLine): string {
  if (!sent || !orderedAt) return tr("Dans {{p0}}", { p0: `${wantedIn} min` });
  return tr("En cuisine à {{p0}}", { p0: formatTime(new Date(Date.parse(orderedAt) + wantedIn * 60_000)) });
}

function stateOf(line: TableLine, isOpen: boolean): { tone: Tone; text: string } {
  const { sent, isHeld, isKeptBack, wantedIn, pendingCancel, pendingOptions } = line;
  if (sent && pendingCancel)
    return { tone: "modification", text: tr("Annulation de {{p0}} · à envoyer", { p0: pendingCancel.quantity }) };
  if (sent && pendingOptions) return { tone: "modification", text: tr("Modifié · à envoyer") };
  if (sent && !isKeptBack) return { tone: "sent", text: tr("Envoyé") };
  if (wantedIn && !isHeld) return { tone: "held", text: timeText(line) };
  if (sent || isHeld) return { tone: "held", text: tr("Plus tard") };
  return { tone: "new", text: isOpen ? tr("Envoi...") : tr("À envoyer") };
}

const stagedOptionsText = (options: readonly SelectedOption[]): string =>
  options.length === 0 ? tr("sans option") : optionSummaryText(options);

function discountText({ lineDiscount }: TableLine): string {
  if (!lineDiscount) return tr("Remise");

  return lineDiscount.type === "free"
    ? tr("Offert")
    : tr(formatDiscountLabel(lineDiscount, { currency: currencySymbol() }));
}

/** One line of a table's bill: what it is, where it stands with the kitchen, and what can be done with it. */
export function TableLineCard(props: TableLineCardProps) {
  const { line, shortage, isNoteOpen, onShowInfo, onEditOptions } = props;
  const { name, price, originalPrice, lineDiscount, note, sent, pendingOptions } = line;
  const quantity = unpaidQuantity(line);
  const card = useRef<HTMLElement>(null);
  const isOpen = useStore(openUnitsStore, (units) => (units[line.id] ?? 0) >= line.quantity);
  useShownWhenChanged(card, quantity);
  if (quantity <= 0) return null;

  const { tone, text } = stateOf(line, isOpen);
  const { optionsLabel } = cartLineViewModel(line, { hasEditHandler: false, hasEditableOptions: false });
  const staged = sent ? pendingOptions?.selectedOptions : undefined;

  return (
    <CartItemCard
      ref={card}
      name={quantity > 1 ? `${quantity}× ${name}` : name}
      shortage={shortage}
      onShowInfo={onShowInfo}
      onClick={onEditOptions}
      lineTotal={price * quantity}
      regularTotal={lineDiscount && originalPrice !== undefined ? originalPrice * quantity : undefined}
      editBadge={
        <>
          {/* Of one text: beside a long state the options would stand in a column of one word. */}
          <p>
            <span className={cn("me-1.5 rounded-xs px-1.5 text-xs leading-4 font-semibold", CHIPS[tone])}>{text}</span>
            {optionsLabel && <span className={cn("me-1.5", staged && "line-through")}>+ {optionsLabel}</span>}
            {onEditOptions && <EditOptions label={tr("Modifier les options")} onEdit={onEditOptions} />}
          </p>
          {staged && <p className="font-medium text-warning">→ {stagedOptionsText(staged)}</p>}
          {note && !isNoteOpen && (
            <p className="break-words text-warning">
              {tr("Note :")} {note}
            </p>
          )}
        </>
      }
      quantityControls={
        !sent && (
          <LineQuantity
            quantity={quantity}
            labels={[tr("Retirer"), tr("Moins"), tr("Plus")]}
            onLess={props.onLess}
            onMore={props.onMore}
          />
        )
      }
      extraActions={
        <>
          <LineActions {...props} />
          {isNoteOpen && (
            <LineNoteEditor note={note ?? ""} onChange={props.onNoteChange} onClose={props.onToggleNote} />
          )}
        </>
      }
      className={cn(
        tone === "modification" && "bg-warning-solid/15",
        tone === "held" && "bg-warning-solid/5",
        line.isGone && "invisible",
      )}
    />
  );
}

function LineActions(props: TableLineCardProps) {
  const { line, isNoteOpen, onCancel, onTransfer, onDiscount, onDiscardModification, onCall } = props;
  const { sent, isHeld, note, lineDiscount } = line;
  const action = (label: string, text: string, onClick: (() => void) | undefined, className: string, icon?: string) =>
    onClick && (
      <button
        type="button"
        aria-label={label}
        title={label}
        data-line-icon={icon}
        onClick={onClick}
        className={className}
      >
        {text}
      </button>
    );

  return (
    <div className="ms-auto flex items-center gap-1.5">
      {!sent && (
        <>
          <button
            type="button"
            aria-label={tr("Ajouter une note")}
            title={note || tr("Ajouter une note")}
            aria-expanded={isNoteOpen}
            data-line-icon={LINE_ICONS.note}
            onClick={props.onToggleNote}
            className={wordActionClass(Boolean(note))}
          />
          <button
            type="button"
            aria-label={isHeld ? tr("Envoyer maintenant") : tr("Plus tard")}
            title={
              isHeld
                ? tr("Gardé en attente : touche pour l’envoyer avec la commande")
                : tr("Part en cuisine au prochain envoi : touche pour le garder en attente")
            }
            aria-pressed={Boolean(isHeld)}
            data-line-icon={LINE_ICONS.clock}
            onClick={props.onToggleHold}
            className={wordActionClass(Boolean(isHeld))}
          />
        </>
      )}
      {action(tr("Envoyer maintenant"), tr("Envoyer"), onCall, wordActionClass(true))}
      {action(
        tr("Garder les options envoyées"),
        tr("Annuler la modif."),
        onDiscardModification,
        cn(wordActionClass(false), TWO_LINES, "w-16 text-error"),
      )}
      {action(
        tr("Remise sur cet article"),
        discountText(line),
        onDiscount,
        wordActionClass(Boolean(lineDiscount)),
        lineDiscount ? undefined : LINE_ICONS.percent,
      )}
      {action(
        tr("Transférer sur une autre table"),
        tr("Autre table"),
        onTransfer,
        cn(wordActionClass(false), TWO_LINES, "pt-1.5"),
      )}
      {sent &&
        action(
          tr("Annuler un article"),
          tr("Annuler"),
          onCancel,
          cn(wordActionClass(false), "text-error"),
          LINE_ICONS.trash,
        )}
    </div>
  );
}
