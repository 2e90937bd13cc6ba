import { BookmarkCheck, BookmarkPlus, Star, Trash2 } from "lucide-react";
import { useRef, useState } from "react";
import type { updateOptionItem } from "@/back_office/shared/catalogue/optionGroups";
import { isTypedPrice, plainPrice } from "@/back_office/shared/catalogue/prices";
import type { AdminOptionGroup, AdminOptionItem, AdminProduct } from "@/back_office/shared/catalogue/records";
import { missingFrame } from "@/back_office/shared/Field";
import type { PriceDrafts } from "@/back_office/shared/prices/usePriceDrafts";
import { currencySymbol, shortAmount, tr } from "@/i18n";
import { optionItemPrice } from "@/pricing/options";
import { ImageUpload } from "@/ui/image";
import { cn, ds } from "@/ui/kit";

export type OptionSubTab = "general" | "prix" | "defaults";

interface OptionItemRowProps {
  item: AdminOptionItem;
  group: AdminOptionGroup;
  /** The article that the option stands for. */
  product: AdminProduct | undefined;
  subTab: OptionSubTab;
  drafts: Pick<PriceDrafts, "textOf" | "set">;
  onChange: (changes: Parameters<typeof updateOptionItem>[1]) => Promise<boolean>;
  onImage: (image: string | null) => Promise<void>;
  onRemove: () => void;
  onSaveToCatalogue: () => void;
}

function ItemName({ item, disabled, onChange }: Pick<OptionItemRowProps, "item" | "onChange"> & { disabled: boolean }) {
  const [name, setName] = useState<string>();
  // Enter, Escape and the loss of the focus that follows them end it once.
  const isEnded = useRef(false);

  if (name === undefined) {
    return (
      <button
        type="button"
        disabled={disabled}
        onClick={() => {
          isEnded.current = false;
          setName(item.name);
        }}
        className="focus-halo min-h-11 min-w-0 flex-1 rounded-sm text-start text-sm font-semibold break-words"
      >
        {item.name}
      </button>
    );
  }

  const commit = async () => {
    if (isEnded.current) return;
    isEnded.current = true;
    const next = name.trim();
    if (next === "" || next === item.name || (await onChange({ name: next }))) setName(undefined);
    else isEnded.current = false;
  };

  return (
    <input
      autoFocus
      aria-label={tr("Nom de l'option")}
      value={name}
      onChange={(event) => setName(event.target.value)}
      onBlur={() => void commit()}
      onKeyDown={(event) => {
        if (event.key === "Enter") void commit();
        if (event.key !== "Escape") return;
        isEnded.current = true;
        setName(undefined);
      }}
      // In a column, over the price, it has no height of its own.
      className={cn(ds.form.input, "peer min-h-11 min-w-0 flex-1")}
    />
  );
}

/** How often the option can be taken, where it is not as often as the rest of the group. */
function MaxQuantity({ item, group, onChange }: Pick<OptionItemRowProps, "item" | "group" | "onChange">) {
  const stored = String(item.maxQuantity ?? "");
  const [text, setText] = useState(stored);
  const [shown, setShown] = useState(stored);

  if (shown !== stored) {
    setShown(stored);
    setText(stored);
  }

  const leave = () => {
    const next = text.trim() === "" ? null : Math.max(1, Number.parseInt(text, 10) || 1);
    setText(String(next ?? ""));
    if (next !== item.maxQuantity) void onChange({ maxQuantity: next });
  };

  const title = group.maxQtyPerItem ? `${tr("Defaut groupe : ")}${group.maxQtyPerItem}` : tr("Aucun max au groupe");

  return (
    <label className="flex items-center gap-1 text-sm text-muted" title={title}>
      ×
      <input
        type="number"
        min={1}
        aria-label={tr("Quantite max de {{p0}}", { p0: item.name })}
        value={text}
        placeholder={String(group.maxQtyPerItem ?? "∞")}
        onChange={(event) => setText(event.target.value)}
        onBlur={leave}
        onKeyDown={(event) => {
          if (event.key === "Enter") event.currentTarget.blur();
        }}
        className={cn(ds.form.input, "w-16 px-2 text-center")}
      />
    </label>
  );
}

function PriceControls({
  item,
  group,
  drafts,
  onChange,
}: Pick<OptionItemRowProps, "item" | "group" | "drafts" | "onChange">) {
  const price = drafts.textOf(item.id) ?? plainPrice(item.price);

  return (
    <>
      {group.type === "QUANTITY" && <MaxQuantity item={item} group={group} onChange={onChange} />}
      {item.productId ? (
        <label
          className="flex min-h-11 items-center gap-2 text-sm"
          title={tr("Option liée à un article : son prix est celui de l'article, sauf si elle est incluse")}
        >
          <input
            type="checkbox"
            checked={Boolean(item.includedFree)}
            onChange={() => void onChange({ includedFree: !item.includedFree })}
            className="size-5 accent-action"
          />
          {tr("Inclus (0 {{p0}})", { p0: currencySymbol() })}
        </label>
      ) : (
        <label className="flex items-center gap-1 text-sm text-muted">
          <input
            inputMode="decimal"
            aria-label={tr("Prix de {{p0}}", { p0: item.name })}
            aria-invalid={!isTypedPrice(price)}
            value={price}
            onChange={(event) => drafts.set(item, event.target.value)}
            className={cn(ds.form.input, "w-20 text-end tabular-nums", !isTypedPrice(price) && missingFrame)}
          />
          {currencySymbol()}
        </label>
      )}
    </>
  );
}

/** What the till asks for the option. */
function priceText(item: AdminOptionItem, product: AdminProduct | undefined): string {
  const price = optionItemPrice(item, product);
  const amount = `+${shortAmount(price)}`;
  if (item.productId && !item.includedFree)
    return product ? `${tr("Prix de l'article")} (${amount})` : tr("Prix de l'article");
  return price > 0 ? amount : tr("Inclus");
}

export function OptionItemRow({
  item,
  group,
  product,
  subTab,
  drafts,
  onChange,
  onImage,
  onRemove,
  onSaveToCatalogue,
}: OptionItemRowProps) {
  const [isUploading, setUploading] = useState(false);
  const { name, isDefault } = item;
  const nameField = <ItemName item={item} disabled={isUploading} onChange={onChange} />;

  if (subTab !== "general") {
    return (
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1 py-1 pe-3">
        {nameField}
        {subTab === "prix" && <PriceControls item={item} group={group} drafts={drafts} onChange={onChange} />}
        {subTab === "defaults" && group.type !== "INGREDIENT" && (
          <label className="flex min-h-11 items-center gap-2 text-sm">
            <input
              type="checkbox"
              checked={isDefault}
              onChange={() => void onChange({ isDefault: !isDefault })}
              className="size-5 accent-action"
            />
            {tr("Defaut")}
          </label>
        )}
      </div>
    );
  }

  const defaultLabel = isDefault ? tr("Ne plus proposer par defaut") : tr("Proposer par defaut");

  return (
    <div className="flex flex-wrap items-center gap-x-2 py-1 pe-1">
      <ImageUpload compact value={item.image} onChange={onImage} onUploadingChange={setUploading} />
      <div className="flex min-w-24 flex-1 flex-col">
        {nameField}
        <span className="-mt-2 pb-1 text-xs text-muted tabular-nums peer-focus:mt-0.5">{priceText(item, product)}</span>
      </div>
      <div className="ms-auto flex items-center">
        <button
          type="button"
          title={defaultLabel}
          aria-label={`${defaultLabel} : ${name}`}
          aria-pressed={isDefault}
          disabled={isUploading}
          onClick={() => void onChange({ isDefault: !isDefault })}
          className={cn(ds.iconButton, isDefault && "text-action-text")}
        >
          <Star aria-hidden size={18} fill={isDefault ? "currentColor" : "none"} />
        </button>
        {item.catalogId ? (
          <span className="flex size-11 items-center justify-center text-success">
            <BookmarkCheck role="img" aria-label={tr("Lié au catalogue")} size={18} />
          </span>
        ) : (
          <button
            type="button"
            title={tr("Sauver dans le catalogue")}
            aria-label={`${tr("Sauver dans le catalogue")} : ${name}`}
            disabled={isUploading}
            onClick={onSaveToCatalogue}
            className={ds.iconButton}
          >
            <BookmarkPlus aria-hidden size={18} />
          </button>
        )}
        <button
          type="button"
          title={tr("Supprimer")}
          aria-label={`${tr("Supprimer")} ${name}`}
          disabled={isUploading}
          onClick={onRemove}
          className={ds.iconButton}
        >
          <Trash2 aria-hidden size={18} />
        </button>
      </div>
    </div>
  );
}
