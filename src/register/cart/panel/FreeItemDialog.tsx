import { useId, useState } from "react";
import { readDecimal, round2 } from "@/core/lib/money";
import { currencySymbol, tr } from "@/i18n";
import { ModalShell, useOpeningFocus } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { FREE_ITEM_NAME_LABEL } from "../cartPanelTexts";
import { CartStore } from "../CartStore";

const MAX_PRICE = 9999;

/** Something to sell that is not on the menu. */
export function FreeItemDialog({ onClose }: { onClose: () => void }) {
  const id = useId();
  const nameField = useOpeningFocus();
  const [name, setName] = useState("");
  const [priceText, setPriceText] = useState("");
  const price = readDecimal(priceText);
  const isPrice = price > 0 && price <= MAX_PRICE && round2(price) === price;
  const isSellable = name.trim() !== "" && isPrice;

  const add = () => {
    if (!isSellable) return;
    CartStore.getState().addCustomItem(name.trim(), price);
    onClose();
  };

  return (
    <ModalShell
      title={tr("Article libre")}
      onClose={onClose}
      // A finger on its way to what lies beside the dialog would leave the dish unsold.
      onEscape={() => void (name || priceText || onClose())}
      maxWidth="max-w-md"
      footer={
        <POSButton
          type="submit"
          form={`${id}form`}
          variant="action"
          size="lg"
          className="w-full"
          disabled={!isSellable}
        >
          {tr("Ajouter au panier")}
        </POSButton>
      }
    >
      <form
        id={`${id}form`}
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          event.preventDefault();
          add();
        }}
      >
        <input
          ref={nameField}
          type="text"
          autoComplete="off"
          aria-label={tr(FREE_ITEM_NAME_LABEL)}
          placeholder={tr(FREE_ITEM_NAME_LABEL)}
          value={name}
          onChange={(event) => setName(event.target.value)}
          className={cn(ds.form.input, "h-13 text-lg")}
        />
        <div>
          <label htmlFor={id} className={cn(ds.form.label, "mb-1.5 block")}>
            {tr("Prix TTC")}
          </label>
          <div className="relative">
            {/* A number field would refuse the comma on a tablet set to another language. */}
            <input
              id={id}
              type="text"
              inputMode="decimal"
              autoComplete="off"
              placeholder="0,00"
              value={priceText}
              onChange={(event) => setPriceText(event.target.value)}
              className={cn(ds.form.input, "h-14 pe-24 text-xl font-semibold tabular-nums")}
            />
            <span aria-hidden className="pointer-events-none absolute inset-y-0 end-4 flex items-center text-muted">
              {tr("{{p0}} TTC", { p0: currencySymbol() })}
            </span>
          </div>
        </div>
      </form>
    </ModalShell>
  );
}
