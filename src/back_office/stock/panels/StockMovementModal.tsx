/*
 * Collects one stock movement in a dialog: type, quantity and an optional reason, with a preview
 * of the resulting count. The typed text is parsed anew in each render, and that one result drives
 * the error, the preview and the confirm button. submit checks it again, since the unsaved guard
 * can call it without the button. The parent does the booking and closes the dialog; its answer
 * decides whether the form is unlocked.
 */
import { useId, useState } from "react";
import { Field } from "@/back_office/shared/Field";
import type { NewStockMovement, StockProduct } from "@/back_office/shared/stock/records";
import { parseStockInteger } from "@/back_office/shared/stock/stockForm";
import { countAfter, MOVEMENT_TYPES, type MovementType } from "@/core/menu/stockRules";
import { tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { guardedNavigate, stillSaving, useUnsavedGuard } from "@/ui/unsaved";

interface StockMovementModalProps {
  /**
   * Only the name and the count are needed. The count is read from the prop in each render, so the
   * preview follows when the stock changes while the dialog is open.
   */
  product: Pick<StockProduct, "name" | "quantity">;
  onClose: () => void;
  /** Gives back whether it is booked. */
  onSubmit: (movement: NewStockMovement) => Promise<boolean>;
}

/**
 * A function and not a constant, so tr runs at rendering and not once at import. The Record type
 * demands texts for each movement type.
 */
const movementTypes = (): Record<MovementType, { label: string; description: string; placeholder: string }> => ({
  IN: {
    label: tr("Livraison"),
    description: tr("Ajoute la quantite au stock actuel"),
    placeholder: tr("Ex : Livraison fournisseur du 12/08"),
  },
  OUT: {
    label: tr("Retrait"),
    description: tr("Retire la quantite du stock actuel"),
    placeholder: tr("Ex : Transfert vers un autre point de vente"),
  },
  WASTE: {
    label: tr("Casse / Perte"),
    description: tr("Retire la quantite, motif casse ou perte"),
    placeholder: tr("Ex : 3 unites perimees"),
  },
  ADJUSTMENT: {
    label: tr("Inventaire"),
    description: tr("Fixe le stock a la valeur exacte comptee"),
    placeholder: tr("Ex : Comptage physique du 12/08"),
  },
});

/** One movement with its reason, and what it will make of the count. */
export function StockMovementModal({ product, onClose, onSubmit }: StockMovementModalProps) {
  const [type, setType] = useState<MovementType>("IN");
  const [quantityText, setQuantityText] = useState("");
  const [reason, setReason] = useState("");
  // Holds a refusal from submit. It is shown ahead of the error of the live parsing, and typing in
  // the quantity field clears it.
  const [problem, setProblem] = useState("");
  const [isSaving, setSaving] = useState(false);
  const id = useId();
  const kinds = movementTypes();
  // Gives a number, null for an empty field, or undefined for text that is no count. Only
  // undefined shows an error at once; null merely keeps the button disabled, so an untouched form
  // does not complain.
  const quantity = parseStockInteger(quantityText);
  const isValid = typeof quantity === "number";
  // An uncounted product is previewed as if it started from 0.
  const now = product.quantity ?? 0;

  const refuse = (why: string) => {
    setProblem(why);
    return false;
  };

  // Answers true only when the movement is booked, which is what the unsaved guard needs to know.
  const submit = async (): Promise<boolean> => {
    if (isSaving) return false;
    if (!isValid) return refuse(tr("Quantite invalide"));
    // A stocktaking may find nothing, so 0 is valid for ADJUSTMENT. For the other types it would
    // move nothing and is refused. The button does not catch this case, as 0 counts as a valid
    // number.
    if (quantity === 0 && type !== "ADJUSTMENT") return refuse(tr("La quantite doit etre superieure a 0"));

    setProblem("");
    setSaving(true);
    const isBooked = await onSubmit({ type, quantity, reason: reason.trim() });
    // Unlocks only after a failure. After a success the parent closes the dialog, and staying
    // locked until then keeps a second press from booking the movement twice.
    if (!isBooked) setSaving(false);
    return isBooked;
  };

  // Either text makes the form unsaved; a changed type alone does not. Escape goes through
  // guardedNavigate, whereas the cancel button calls onClose directly.
  useUnsavedGuard(quantityText.trim() !== "" || reason.trim() !== "", isSaving ? stillSaving : submit);

  return (
    <ModalShell
      title={tr("Mouvement de stock")}
      header={
        <div className="min-w-0 flex-1">
          <h2 className={ds.text.dialogTitle}>{tr("Mouvement de stock")}</h2>
          <p className="truncate text-sm text-muted">{product.name}</p>
        </div>
      }
      onClose={onClose}
      onEscape={() => guardedNavigate(onClose)}
      footer={
        <div className={ds.dialogActions}>
          <POSButton variant="secondary" onClick={onClose}>
            {tr("Annuler")}
          </POSButton>
          <POSButton disabled={isSaving || !isValid} onClick={() => void submit()}>
            {isSaving ? tr("Enregistrement...") : tr("Confirmer")}
          </POSButton>
        </div>
      }
    >
      <div className="flex flex-col gap-4">
        <div role="radiogroup" aria-label={tr("Mouvement de stock")} className="grid grid-cols-2 gap-2">
          {MOVEMENT_TYPES.map((kind) => (
            <button
              key={kind}
              type="button"
              role="radio"
              aria-checked={kind === type}
              onClick={() => setType(kind)}
              className={cn(
                "focus-halo flex flex-col items-start gap-0.5 rounded-md border p-3 text-start",
                kind === type ? "border-action-text bg-action/10" : "border-border can-hover:bg-surface-2",
              )}
            >
              <span className="text-sm font-semibold">{kinds[kind].label}</span>
              <span className="text-xs text-muted">{kinds[kind].description}</span>
            </button>
          ))}
        </div>
        <Field
          label={type === "ADJUSTMENT" ? tr("Quantite reelle comptee") : tr("Quantite")}
          htmlFor={`${id}-quantity`}
          error={problem || (quantity === undefined && tr("Quantite invalide"))}
        >
          <input
            id={`${id}-quantity`}
            inputMode="decimal"
            autoComplete="off"
            autoFocus
            placeholder="0"
            value={quantityText}
            onChange={(event) => {
              setQuantityText(event.target.value);
              setProblem("");
            }}
            className={ds.form.input}
          />
        </Field>
        {isValid && (
          <p className="rounded-md bg-surface-2 px-3 py-2 text-sm tabular-nums">
            {tr("Stock actuel :")} <strong>{now}</strong> → {tr("Nouveau stock :")}{" "}
            <strong>{countAfter(now, { type, quantity })}</strong>
          </p>
        )}
        <Field label={tr("Raison (optionnel)")} htmlFor={`${id}-reason`}>
          <input
            id={`${id}-reason`}
            value={reason}
            maxLength={500}
            placeholder={kinds[type].placeholder}
            onChange={(event) => setReason(event.target.value)}
            className={ds.form.input}
          />
        </Field>
      </div>
    </ModalShell>
  );
}
