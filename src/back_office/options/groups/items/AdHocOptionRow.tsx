import { Plus } from "lucide-react";
import { type FormEvent, useRef, useState } from "react";
import { isTypedPriceOrBlank, parsePriceInput } from "@/back_office/shared/catalogue/prices";
import { missingFrame } from "@/back_office/shared/Field";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { ImageUpload } from "@/ui/image";
import { cn, ds } from "@/ui/kit";
import { useUnsavedGuard } from "@/ui/unsaved";
import type { NewOption } from "./useAddOption";

interface Draft {
  name: string;
  price: string;
  image: string | null;
}

const EMPTY: Draft = { name: "", price: "0", image: null };
const isNamed = ({ name }: Draft) => name.trim() !== "";

/** A new option that stands for nothing else. Whoever types one after the other does not wait until each is saved. */
export function AdHocOptionRow({ onAdd }: { onAdd: (option: NewOption, success: string) => Promise<boolean> }) {
  /** The first is in the fields. What could not be saved waits behind it. */
  const [drafts, setDrafts] = useState<readonly Draft[]>([]);
  const [{ name, price, image } = EMPTY] = drafts;
  const isReadable = isTypedPriceOrBlank(price);
  const [isUploading, setUploading] = useState(false);
  const saving = useRef(Promise.resolve(true));
  const nameField = useRef<HTMLInputElement>(null);
  const edit = (change: Partial<Draft>) =>
    setDrafts(([first = EMPTY, ...others]) => [{ ...first, ...change }, ...others]);

  const save = async (draft: Draft): Promise<boolean> => {
    const isDone = await onAdd(
      {
        name: draft.name.trim(),
        price: parsePriceInput(draft.price) || 0,
        ...(draft.image ? { image: draft.image } : {}),
      },
      tr("Item cree"),
    );

    if (!isDone) setDrafts((current) => [...current.filter(isNamed), draft]);
    return isDone;
  };

  /** One after the other. Gives back whether all of them are in the group. */
  const saveInTurn = (added: readonly Draft[]): Promise<boolean> => {
    saving.current = saving.current.then(async () => {
      let isDone = true;
      for (const draft of added) isDone = (await save(draft)) && isDone;
      return isDone;
    });

    return saving.current;
  };

  /** What cannot be read stays in the fields: it would be given away from then on. */
  const canSave = (): boolean => {
    if (!isReadable) toast(tr("Prix illisible."), "error");
    return isReadable && !isUploading;
  };

  const saveAll = async (): Promise<boolean> => {
    if (!canSave()) return false;
    setDrafts([]);
    return saveInTurn(drafts.filter(isNamed));
  };

  // Somebody is called away before they have pressed the plus.
  useUnsavedGuard(drafts.some(isNamed), saveAll, () => setDrafts([]));

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (name.trim() === "" || !canSave()) return;

    setDrafts(([, ...others]) => others);
    void saveInTurn([{ name, price, image }]);
    if (document.activeElement instanceof HTMLInputElement) nameField.current?.focus();
  };

  return (
    <form onSubmit={submit} className="flex items-center gap-2">
      <ImageUpload
        compact
        value={image}
        onChange={(changed) => edit({ image: changed })}
        onUploadingChange={setUploading}
      />
      <input
        ref={nameField}
        aria-label={tr("Ou creer : nom de l'option")}
        value={name}
        onChange={(event) => edit({ name: event.target.value })}
        placeholder={tr("Ou creer : nom de l'option")}
        className={cn(ds.form.input, "min-w-0 flex-1")}
      />
      <input
        aria-label={tr("Prix")}
        aria-invalid={!isReadable}
        inputMode="decimal"
        value={price}
        onChange={(event) => edit({ price: event.target.value })}
        className={cn(ds.form.input, "w-20 text-end tabular-nums", !isReadable && missingFrame)}
      />
      <button
        type="submit"
        title={tr("Ajouter")}
        aria-label={tr("Ajouter")}
        disabled={isUploading || name.trim() === ""}
        className={cn(ds.button.base, ds.button.action, ds.focusRing, "size-11 shrink-0")}
      >
        <Plus aria-hidden size={18} />
      </button>
    </form>
  );
}
