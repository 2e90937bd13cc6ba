/*
 * Shows one table of the floor plan as a line that turns into a small form for its name and seats.
 * A single state, typed, holds both the mode and the edits: undefined means reading, an object
 * means editing. Its fields are laid over the current table, resolveTableEdit turns the result
 * into the values to store, and those go to the parent through onUpdate.
 */
import { Check, Pencil, Trash2, X } from "lucide-react";
import { type KeyboardEvent, useState } from "react";
import { tr, trPlural } from "@/i18n";
import type { FloorTable } from "@/tables/store/floorData";
import { cn, ds } from "@/ui/kit";
import { useUnsavedGuard } from "@/ui/unsaved";
import { resolveTableEdit, type TableForm } from "./tableForm";

interface TableEditRowProps {
  table: FloorTable;
  /**
   * Only adds the "En cours" badge; renaming and removing stay available.
   */
  hasSession: boolean;
  onUpdate: (id: string, changes: { name: string; seats: number }) => void;
  onRemove: (id: string) => void;
}

export function TableEditRow({ table, hasSession, onUpdate, onRemove }: TableEditRowProps) {
  // Holds just the fields that were touched. The pencil sets an empty object, which opens the form
  // with nothing changed: after typing only a name, the seats still come from the table.
  const [typed, setTyped] = useState<Partial<TableForm>>();
  // What is not typed here follows the table: a colleague may change it meanwhile.
  const form = { name: table.name, seats: String(table.seats), ...typed };
  // Resolved on every render, because both the unsaved guard and confirm use the result rather
  // than the raw text of the inputs.
  const edited = resolveTableEdit(form, table);

  // Hands over the resolved values, then drops the typed ones, so the row returns to reading and
  // shows whatever the table prop holds.
  const confirm = () => {
    onUpdate(table.id, edited);
    setTyped(undefined);
  };

  // Compares resolved values, so text that resolves to the stored name and seats does not count as
  // an edit. Saving from the guard takes the same path as submitting the form, and discarding
  // closes it.
  useUnsavedGuard(
    edited.name !== table.name || edited.seats !== table.seats,
    async () => confirm(),
    () => setTyped(undefined),
  );

  // Has to stay below the hooks, which React requires in the same order on every render, whether
  // the row is being read or edited.
  if (!typed) {
    return (
      <div className="flex min-h-[50px] items-center gap-3 px-4 py-1">
        <span className="min-w-0 flex-1 truncate text-[15px] font-medium text-main">{table.name}</span>
        {hasSession && <span className={cn(ds.badge.base, ds.badge.warning)}>{tr("En cours")}</span>}
        <span className="text-sm text-muted">{trPlural(table.seats, "{{n}} place", "{{n}} places")}</span>
        <button
          type="button"
          title={tr("Renommer")}
          aria-label={tr("Renommer {{p0}}", { p0: table.name })}
          onClick={() => setTyped({})}
          className={ds.iconButton}
        >
          <Pencil aria-hidden size={18} />
        </button>
        <button
          type="button"
          title={tr("Supprimer")}
          aria-label={tr("Supprimer {{p0}}", { p0: table.name })}
          onClick={() => onRemove(table.id)}
          className={cn(ds.iconButton, "text-error")}
        >
          <Trash2 aria-hidden size={18} />
        </button>
      </div>
    );
  }

  // Attached to both inputs; it drops the edits without calling onUpdate, like the cancel button.
  const cancelOnEscape = (event: KeyboardEvent) => event.key === "Escape" && setTyped(undefined);

  return (
    <form
      noValidate
      className="flex flex-wrap items-center gap-2 px-4 py-2"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page. Enter in an
        // input and the check button both arrive here, and noValidate means that min and max do
        // not block them.
        event.preventDefault();
        confirm();
      }}
    >
      <input
        autoFocus
        aria-label={tr("Nom de la table")}
        placeholder={tr("Nom")}
        value={form.name}
        onKeyDown={cancelOnEscape}
        onChange={(event) => setTyped({ ...typed, name: event.target.value })}
        className={cn(ds.input, "min-w-28 flex-1")}
      />
      <input
        type="number"
        min={1}
        max={20}
        aria-label={tr("Nombre de places")}
        placeholder={tr("Places")}
        value={form.seats}
        onKeyDown={cancelOnEscape}
        onChange={(event) => setTyped({ ...typed, seats: event.target.value })}
        className={cn(ds.input, "w-20")}
      />
      <button type="submit" aria-label={tr("Valider")} className={cn(ds.iconButton, "text-success")}>
        <Check aria-hidden size={20} />
      </button>
      <button type="button" aria-label={tr("Annuler")} onClick={() => setTyped(undefined)} className={ds.iconButton}>
        <X aria-hidden size={20} />
      </button>
    </form>
  );
}
