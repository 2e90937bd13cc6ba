import { type FormEvent, useEffect, useId, useRef, useState } from "react";
import { tr } from "@/i18n";
import type { RoomLayout } from "@/tables/floor/roomLayouts";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, POSButton, SegmentButton } from "@/ui/kit";

export interface NewRoomDialogProps {
  roomCount: number;
  onCancel: () => void;
  onConfirm: (name: string, layout: { kind: RoomLayout; count: number } | null) => void;
}

const ROOM_LAYOUT_CHOICES: ReadonlyArray<{ kind: RoomLayout | null; label: () => string }> = [
  { kind: "grid", label: () => tr("Grille") },
  { kind: "walls", label: () => tr("Le long des murs") },
  { kind: "island", label: () => tr("Ilot central") },
  { kind: null, label: () => tr("Aucune") },
];

const MOST_TABLES = 40;
const tableCount = (text: string) => Math.max(1, Math.min(MOST_TABLES, Math.trunc(Number(text)) || 8));

export function NewRoomDialog({ roomCount, onCancel, onConfirm }: NewRoomDialogProps) {
  const id = useId();
  const nameField = useRef<HTMLInputElement>(null);
  const [suggested] = useState(() => tr("Salle {{p0}}", { p0: roomCount + 1 }));
  const [name, setName] = useState(suggested);
  const [kind, setKind] = useState<RoomLayout | null>("grid");
  const [count, setCount] = useState("8");

  useEffect(() => {
    // The press that opened the dialog still has to end: it would take the selection away again.
    const timer = setTimeout(() => {
      nameField.current?.focus();
      nameField.current?.select();
    });

    return () => clearTimeout(timer);
  }, []);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (name.trim()) onConfirm(name.trim(), kind && { kind, count: tableCount(count) });
  };

  return (
    <ModalShell
      title={tr("Nouvelle salle")}
      onClose={onCancel}
      footer={
        <div className={ds.dialogActions}>
          <POSButton variant="secondary" onClick={onCancel}>
            {tr("Annuler")}
          </POSButton>
          <POSButton type="submit" form={`${id}form`}>
            {tr("Creer et editer")}
          </POSButton>
        </div>
      }
    >
      <form id={`${id}form`} noValidate onSubmit={submit} className="flex flex-col gap-5">
        <div>
          <label htmlFor={`${id}name`} className={cn(ds.form.label, "mb-1.5 block")}>
            {tr("Nom de la salle")}
          </label>
          <input
            ref={nameField}
            id={`${id}name`}
            data-suggested={suggested}
            value={name}
            maxLength={200}
            autoComplete="off"
            onChange={(event) => setName(event.target.value)}
            className={ds.form.input}
          />
        </div>
        <fieldset>
          <legend className={cn(ds.form.label, "mb-1.5")}>{tr("Disposition de depart")}</legend>
          <div className="grid grid-cols-2 gap-2">
            {ROOM_LAYOUT_CHOICES.map((choice) => (
              <SegmentButton
                key={choice.kind ?? "none"}
                active={choice.kind === kind}
                onClick={() => setKind(choice.kind)}
                className="h-12 border border-border px-3 text-sm"
              >
                {choice.label()}
              </SegmentButton>
            ))}
          </div>
        </fieldset>
        {kind && (
          <div>
            <label htmlFor={`${id}count`} className={cn(ds.form.label, "mb-1.5 block")}>
              {tr("Nombre de tables")}
            </label>
            <input
              id={`${id}count`}
              type="number"
              inputMode="numeric"
              min={1}
              value={count}
              onChange={(event) => setCount(event.target.value)}
              className={ds.form.input}
            />
          </div>
        )}
      </form>
    </ModalShell>
  );
}
