/*
 * Edits a printer name in a one-line form and reports the outcome once through onDone. Enter, the
 * button and leaving the field all end in finish, which closes the edit for good.
 */
import { Check } from "lucide-react";
import { type FormEvent, useRef, useState } from "react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

/** Gives the new name, or nothing when it stays as it was. */
export function PrinterRenameForm({ name, onDone }: { name: string; onDone: (name?: string) => void }) {
  const [text, setText] = useState(name);
  // A ref changes at once, without waiting for a render, so the second of two close events already
  // sees it set.
  const isDone = useRef(false);

  const finish = () => {
    // Pressing the button leaves the field first.
    if (isDone.current) return;
    isDone.current = true;
    // With the name "Bar", typing " Bar " or only spaces gives undefined, while " Bar 2 " gives
    // "Bar 2".
    const typed = text.trim();
    onDone(typed && typed !== name ? typed : undefined);
  };

  const submit = (event: FormEvent) => {
    event.preventDefault();
    finish();
  };

  return (
    <form onSubmit={submit} className="flex items-center gap-2">
      <input
        autoFocus
        aria-label={tr("Nom de l’imprimante")}
        placeholder={tr("Bar, Cuisine, Caisse…")}
        maxLength={40}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onBlur={finish}
        className={cn(ds.input, "min-w-0 flex-1")}
      />
      <button
        type="submit"
        aria-label={tr("Enregistrer le nom")}
        title={tr("Enregistrer le nom")}
        className={cn(ds.iconButton, "border border-border")}
      >
        <Check aria-hidden size={20} />
      </button>
    </form>
  );
}
