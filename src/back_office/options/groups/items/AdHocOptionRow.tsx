import { Plus } from "lucide-react";
import { type FormEvent, useRef, useState } from "react";
import { parsePriceInput } from "@/back_office/shared/catalogue/prices";
import { tr } from "@/i18n";
import { ImageUpload } from "@/ui/image";
import { cn, ds } from "@/ui/kit";
import type { NewOption } from "./useAddOption";

/** A new option that stands for nothing else. */
export function AdHocOptionRow({
  isAdding,
  onAdd,
}: {
  isAdding: boolean;
  onAdd: (option: NewOption, success: string) => Promise<boolean>;
}) {
  const [name, setName] = useState("");
  const [price, setPrice] = useState("0");
  const [image, setImage] = useState<string | null>(null);
  const [isUploading, setUploading] = useState(false);
  const isBusy = isUploading || isAdding;
  const nameField = useRef<HTMLInputElement>(null);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (name.trim() === "" || isBusy) return;
    const isDone = await onAdd(
      { name: name.trim(), price: Math.max(0, parsePriceInput(price) || 0), ...(image ? { image } : {}) },
      tr("Item cree"),
    );

    if (!isDone) return;
    setName("");
    setPrice("0");
    setImage(null);
    // Whoever types one option after the other goes on with the next name.
    if (nameField.current?.form?.contains(document.activeElement)) nameField.current.focus();
  };

  return (
    <form onSubmit={(event) => void submit(event)} className="flex items-center gap-2">
      <ImageUpload compact value={image} onChange={setImage} onUploadingChange={setUploading} />
      {/* Disabled, the fields would lose the focus: what is typed next would press what is first on the page. */}
      <input
        ref={nameField}
        aria-label={tr("Ou creer : nom de l'option")}
        readOnly={isBusy}
        value={name}
        onChange={(event) => setName(event.target.value)}
        placeholder={tr("Ou creer : nom de l'option")}
        className={cn(ds.form.input, "min-w-0 flex-1")}
      />
      <input
        aria-label={tr("Prix")}
        inputMode="decimal"
        readOnly={isBusy}
        value={price}
        onChange={(event) => setPrice(event.target.value)}
        className={cn(ds.form.input, "w-20 text-end tabular-nums")}
      />
      <button
        type="submit"
        title={tr("Ajouter")}
        aria-label={tr("Ajouter")}
        disabled={isBusy || name.trim() === ""}
        className={cn(ds.button.base, ds.button.action, ds.focusRing, "size-11 shrink-0")}
      >
        <Plus aria-hidden size={18} />
      </button>
    </form>
  );
}
