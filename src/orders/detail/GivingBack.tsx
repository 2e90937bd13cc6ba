import { useState } from "react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { knowsAdditions } from "@/core/http/additions";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { balanceOf } from "@/core/orders/owedFor";
import { trainingGuard } from "@/core/training/trainingMode";
import { formatAmount, formatMoney, tr, trPlural } from "@/i18n";
import type { CreditNote } from "@/payments/credits/creditNotes";
import { CreditNoteCode } from "@/payments/customer/CreditNoteCode";
import { useCreditNoteIssue } from "@/payments/customer/useCreditNoteIssue";
import { openDrawerFirst } from "@/payments/session/openDrawerFirst";
import { DialogBody, DialogFrame, DialogHeader, useConfirm } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { type KeepPanel, useKeptPanel } from "./keepPanel";
import { creditableAmount, dishCount, isPartialSelection, selectionPoints } from "./orderMoney";
import { returnedPointsText } from "./orderTexts";

interface CreditNoteFormProps {
  order: Order;
  selected: ReadonlySet<string>;
  reason: string;
  onReason: (reason: string) => void;
  onCancel: () => void;
  /** Nothing was made where the customer has got money, and that is enough. */
  onCreated: (note: CreditNote | null) => void;
}

function CreditNoteForm({ order, selected, reason, onReason, onCancel, onCreated }: CreditNoteFormProps) {
  const [isCreating, setCreating] = useState(false);
  const { issue, dialog } = useCreditNoteIssue();
  const amount = creditableAmount(order, selected);
  const points = selectionPoints(order, selected);

  const create = async () => {
    // What is issued here is owed, whoever was only practising.
    if (trainingGuard()) return;
    setCreating(true);

    try {
      const itemIds = selected.size > 0 ? { itemIds: [...selected] } : {};
      onCreated(await issue({ orderId: order.id, amount, reason: reason.trim(), ...itemIds }, order));
    } catch {
      toast(tr("Erreur lors de la creation de l'avoir"), "error");
      setCreating(false);
    }
  };

  const label = tr("Motif de l'avoir (obligatoire)");

  return (
    <form
      className="flex flex-col gap-3 rounded-md bg-surface-2 p-3"
      onSubmit={(event) => {
        event.preventDefault();
        if (reason.trim() && !isCreating) void create();
      }}
    >
      {dialog}
      <p className="flex flex-wrap items-baseline justify-between gap-x-3">
        <span className="text-sm text-muted">{tr("Montant de l'avoir")}</span>
        <strong className="font-display text-xl tabular-nums">{formatAmount(amount)}</strong>
      </p>
      {isPartialSelection(selected, order.items.length) && (
        <p className="text-sm text-muted">
          {trPlural(dishCount(order, selected), "{{n}} article sélectionné", "{{n}} articles sélectionnés")}
        </p>
      )}
      {selected.size > 0 && points > 0 && <p className="text-sm text-muted">{returnedPointsText(order, points)}</p>}
      <input
        type="text"
        autoFocus
        value={reason}
        onChange={(event) => onReason(event.target.value)}
        placeholder={label}
        aria-label={label}
        maxLength={500}
        autoComplete="off"
        className={ds.form.surfaceInput}
      />
      <div className={ds.dialogActions}>
        <POSButton variant="secondary" disabled={isCreating} onClick={onCancel}>
          {tr("Annuler")}
        </POSButton>
        <POSButton type="submit" variant="action" disabled={isCreating || !reason.trim()}>
          {isCreating ? tr("Creation...") : tr("Creer ({{p0}})", { p0: formatAmount(amount) })}
        </POSButton>
      </div>
    </form>
  );
}

interface GivingBackProps {
  order: Order;
  selected: ReadonlySet<string>;
  onRefund: ((itemIds?: string[]) => void) | undefined;
  mayCredit: boolean;
  keepPanel?: KeepPanel | undefined;
  /** A credit note was made: the order is not what it was. */
  onCredited: () => void;
}

/** Gives back what was paid, or a part of it, as money or as a credit note. */
export function GivingBack({ order, selected, onRefund, mayCredit, keepPanel, onCredited }: GivingBackProps) {
  const { confirm, dialog } = useConfirm();
  const [isCrediting, setCrediting] = useState(false);
  const [reason, setReason] = useState("");
  const [note, setNote] = useState<CreditNote | null>(null);
  useKeptPanel(keepPanel, note !== null);
  // Of an order that is given back whole, its code is still to be read.
  if (!onRefund && !mayCredit && !note) return null;

  const amount = formatMoney(creditableAmount(order, selected));
  const isPartial = isPartialSelection(selected, order.items.length);
  const dishes = dishCount(order, selected);
  // A plain server does not say what went back before.
  const rest = knowsAdditions() ? ` · ${amount}` : "";

  const refund = async () => {
    const points = isPartial ? selectionPoints(order, selected) : 0;
    const question = isPartial
      ? tr("Rembourser {{p0}} article{{p1}} ({{p2}}) ?", {
          p0: dishes,
          p1: dishes > 1 ? "s" : "",
          p2: amount,
        })
      : `${tr("Rembourser la totalite de cette commande ?")}\n#${getDisplayOrderNumber(order)}${rest}`;

    const whole = points > 0 ? `${question} ${returnedPointsText(order, points)}` : question;

    if (await confirm(tr("Rembourser"), whole, "warning")) onRefund?.(selected.size > 0 ? [...selected] : undefined);
  };

  const finish = (created: CreditNote | null) => {
    setCrediting(false);
    setNote(created);
    if (!created) onCredited();
  };

  return (
    <section className="flex flex-col gap-2 border-t border-border pt-4">
      {onRefund && (
        <POSButton
          variant="secondary"
          onClick={() => openDrawerFirst(() => void refund())}
          className={cn("shrink-0", isPartial && "text-sm")}
        >
          {isPartial ? tr("Rembourser la selection ({{p0}})", { p0: amount }) : tr("Rembourser la commande")}
        </POSButton>
      )}
      {mayCredit && !isCrediting && (
        <POSButton variant="secondary" onClick={() => setCrediting(true)} className="shrink-0">
          {isPartial ? tr("Emettre un avoir ({{p0}})", { p0: amount }) : tr("Emettre un avoir")}
        </POSButton>
      )}
      {isCrediting && (
        <CreditNoteForm
          order={order}
          selected={selected}
          reason={reason}
          onReason={setReason}
          onCancel={() => setCrediting(false)}
          onCreated={finish}
        />
      )}
      {!isCrediting && balanceOf(order) === 0 && (
        <p className="text-sm text-muted">
          {tr(
            "Cochez des articles pour rembourser ou passer en avoir une partie de la commande. Sans sélection, l'action porte sur toute la commande.",
          )}
        </p>
      )}
      {dialog}
      {note && (
        <DialogFrame label={tr("Avoir cree")} maxWidth="max-w-md">
          <DialogHeader>{`${tr("Avoir cree")} · ${formatMoney(note.amount)}`}</DialogHeader>
          <DialogBody className="flex flex-col gap-4">
            <CreditNoteCode code={note.code} onClose={onCredited} />
          </DialogBody>
        </DialogFrame>
      )}
    </section>
  );
}
