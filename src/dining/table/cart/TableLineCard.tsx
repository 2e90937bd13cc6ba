import { useRef } from "react";
import { formatDiscountLabel } from "@/core/orders/discount";
import type { SelectedOption } from "@/core/orders/order";
import { optionSummaryText } from "@/core/orders/texts/optionText";
import { currencySymbol, formatMoney, tr } from "@/i18n";
import { cartLineViewModel } from "@/register/cart/lines/cartLineViewModel";
import { lineActionClass } from "@/register/cart/lines/lineActionClass";
import { LINE_ICONS } from "@/register/cart/lines/lineIcons";
import { LineNoteEditor } from "@/register/cart/lines/LineNoteEditor";
import { useShownWhenChanged } from "@/register/cart/lines/useShownWhenChanged";
import { unpaidQuantity } from "@/tables/rules/lines";
import type { TableLine } from "@/tables/store/tableData";
import { cn, ds } from "@/ui/kit";

export interface TableLineCardProps {
  line: TableLine;
  isNoteOpen: boolean;
  /** Missing for a product that the menu no longer has. */
  onShowInfo?: (() => void) | undefined;
  onDecrement: () => void;
  onIncrement: () => void;
  onRemove: () => void;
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

function stateOf({ sent, isHeld, isKeptBack, pendingCancel, pendingOptions }: TableLine): { tone: Tone; text: string } {
  if (sent && pendingCancel)
    return { tone: "modification", text: tr("Annulation de {{p0}} · à envoyer", { p0: pendingCancel.quantity }) };
  if (sent && pendingOptions) return { tone: "modification", text: tr("Modifié · à envoyer") };
  if (sent && !isKeptBack) return { tone: "sent", text: tr("Envoyé") };
  return sent || isHeld ? { tone: "held", text: tr("Plus tard") } : { tone: "new", text: tr("À envoyer") };
}

const stagedOptionsText = (options: readonly SelectedOption[]): string =>
  options.length === 0 ? tr("sans option") : optionSummaryText(options);

function discountText({ lineDiscount }: TableLine): string {
  if (!lineDiscount) return tr("Remise");

  return lineDiscount.type === "free"
    ? tr("Offert")
    : tr(formatDiscountLabel(lineDiscount, { currency: currencySymbol() }));
}

const money = (amount: number) => formatMoney(amount, { compact: true });

/** One line of a table's bill: what it is, where it stands with the kitchen, and what can be done with it. */
export function TableLineCard(props: TableLineCardProps) {
  const { line, isNoteOpen, onShowInfo } = props;
  const { name, price, originalPrice, lineDiscount, note, sent, pendingOptions } = line;
  const quantity = unpaidQuantity(line);
  const card = useRef<HTMLElement>(null);
  useShownWhenChanged(card, quantity);
  if (quantity <= 0) return null;
  const { tone, text } = stateOf(line);
  const { optionsLabel } = cartLineViewModel(line, { hasEditHandler: false, hasEditableOptions: false });
  const staged = sent ? pendingOptions?.selectedOptions : undefined;

  return (
    // Contained, the other lines keep their layout and their painting when one changes.
    <article
      ref={card}
      aria-label={name}
      className={cn(
        "flex [contain:layout_paint_style] flex-col gap-1 border-b border-border px-3 py-2.5",
        tone === "modification" && "bg-warning-solid/15",
        tone === "held" && "bg-warning-solid/5",
      )}
    >
      <div className="flex items-start gap-2">
        <button
          type="button"
          title={tr("Voir la fiche produit")}
          disabled={!onShowInfo}
          onClick={onShowInfo}
          className="-mt-2.5 -mb-3 min-w-0 flex-1 rounded-xs pt-2.5 pb-3 text-start leading-snug font-semibold break-words focus-visible:-outline-offset-2"
        >
          {quantity > 1 && <span className="tabular-nums">{quantity}× </span>}
          {name}
        </button>
        <span className="shrink-0 font-bold tabular-nums">
          {lineDiscount && originalPrice !== undefined && (
            <s className="me-1.5 text-sm font-normal text-muted">{money(originalPrice * quantity)}</s>
          )}
          {money(price * quantity)}
        </span>
      </div>
      {optionsLabel && <p className={cn("text-sm text-muted", staged && "line-through")}>+ {optionsLabel}</p>}
      {staged && <p className="text-sm font-medium text-warning">→ {stagedOptionsText(staged)}</p>}
      {note && !isNoteOpen && (
        <p className="text-sm break-words text-warning">
          {tr("Note :")} {note}
        </p>
      )}
      <LineActions
        {...props}
        quantity={quantity}
        chip={<span className={cn(ds.badge.base, CHIPS[tone], "whitespace-nowrap")}>{text}</span>}
      />
      {isNoteOpen && <LineNoteEditor note={note ?? ""} onChange={props.onNoteChange} onClose={props.onToggleNote} />}
    </article>
  );
}

function LineActions(props: TableLineCardProps & { quantity: number; chip: React.ReactNode }) {
  const { line, quantity, chip, isNoteOpen, onCancel, onTransfer, onDiscount, onEditOptions } = props;
  const { onDiscardModification, onCall } = props;
  const { sent, isHeld, note, lineDiscount } = line;
  // From the bin to the minus the colour changes at once: fading it would have every repeated tap painted eight times
  // more.
  const step = cn(lineActionClass(false), "transition-none text-main");
  const action = (label: string, text: string, onClick: (() => void) | undefined, className: string) =>
    onClick && (
      <button type="button" aria-label={label} title={label} onClick={onClick} className={className}>
        {text}
      </button>
    );

  return (
    <div className="flex flex-wrap items-center gap-1">
      {chip}
      {!sent && (
        <>
          <div className="flex items-center gap-1">
            {quantity <= 1 ? (
              <button
                type="button"
                aria-label={tr("Retirer")}
                data-line-icon={LINE_ICONS.trash}
                onClick={props.onRemove}
                className={cn(step, "text-error")}
              />
            ) : (
              <button
                type="button"
                aria-label={tr("Moins")}
                data-line-icon={LINE_ICONS.minus}
                onClick={props.onDecrement}
                className={step}
              />
            )}
            <span className="min-w-7 text-center text-lg font-bold tabular-nums">{quantity}</span>
            <button
              type="button"
              aria-label={tr("Plus")}
              data-line-icon={LINE_ICONS.plus}
              onClick={props.onIncrement}
              className={step}
            />
          </div>
          <button
            type="button"
            aria-label={tr("Ajouter une note")}
            title={note || tr("Ajouter une note")}
            aria-expanded={isNoteOpen}
            data-line-icon={LINE_ICONS.note}
            onClick={props.onToggleNote}
            className={lineActionClass(Boolean(note))}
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
            className={lineActionClass(Boolean(isHeld))}
          />
        </>
      )}
      {action(tr("Envoyer maintenant"), tr("Envoyer"), onCall, lineActionClass(true))}
      {action(tr("Modifier les options"), tr("Modifier"), onEditOptions, lineActionClass(false))}
      {action(
        tr("Garder les options envoyées"),
        tr("Annuler la modif."),
        onDiscardModification,
        cn(lineActionClass(false), "text-error"),
      )}
      {action(tr("Remise sur cet article"), discountText(line), onDiscount, lineActionClass(Boolean(lineDiscount)))}
      {action(tr("Transférer sur une autre table"), tr("Autre table"), onTransfer, lineActionClass(false))}
      {sent && action(tr("Annuler un article"), tr("Annuler"), onCancel, cn(lineActionClass(false), "text-error"))}
    </div>
  );
}
