import { type ReactNode, useId, useRef, useState } from "react";
import { useStore } from "zustand";
import { isSameJson } from "@/core/lib/json";
import { tr } from "@/i18n";
import type { NewReservation, Reservation, ReservationSource } from "@/tables/reservations/reservation";
import { tableStore } from "@/tables/store/tableStore";
import { DateField, TimeField } from "@/ui/date";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { guardedNavigate, stillSaving, useUnsavedGuard } from "@/ui/unsaved";
import {
  firstDay,
  MAX_PARTY,
  type ReservationForm,
  reservationFormDefaults,
  reservationInput,
} from "./reservationForm";
import { RESERVATION_SOURCES } from "./reservationTexts";

export interface ReservationDialogProps {
  /** For a new reservation. */
  day: string;
  /** Without one, the dialog makes a new reservation. */
  edited?: Reservation;
  onClose: () => void;
  /** Rejects when it was not saved: the dialog then stays, with what was typed. */
  onSave: (input: Required<NewReservation>) => Promise<void>;
}

const Labelled = ({ id, label, children }: { id?: string; label: string; children: ReactNode }) => (
  <div className="min-w-0">
    <label htmlFor={id} className={cn(ds.form.label, "mb-1.5 block")}>
      {label}
    </label>
    {children}
  </div>
);

/** The rooms that hold tables, each with its own. */
function TableOptions({ chosen }: { chosen: string }) {
  const rooms = useStore(tableStore, (state) => state.rooms);
  const tables = useStore(tableStore, (state) => state.tables);

  return (
    <>
      <option value="">{tr("Non assignee")}</option>
      {chosen && !tables.some(({ id }) => id === chosen) && (
        <option value={chosen}>{tr("Table absente de ce plan")}</option>
      )}
      {rooms.map((room) => {
        const own = tables.filter((table) => table.roomId === room.id);

        return (
          own.length > 0 && (
            <optgroup key={room.id} label={room.name}>
              {own.map((table) => (
                <option key={table.id} value={table.id}>
                  {table.name}
                </option>
              ))}
            </optgroup>
          )
        );
      })}
    </>
  );
}

export function ReservationDialog({ day, edited, onClose, onSave }: ReservationDialogProps) {
  const id = useId();
  const [before] = useState(() => reservationFormDefaults(day, edited));
  const [form, setForm] = useState(before);
  const fields = useRef<HTMLFormElement>(null);
  const [isSaving, setSaving] = useState(false);
  const set = (changes: Partial<ReservationForm>) => setForm((current) => ({ ...current, ...changes }));
  const field = (name: "customerName" | "phone" | "email" | "partySize" | "notes") => ({
    id: id + name,
    value: form[name],
    autoComplete: "off",
    onChange: (event: { target: { value: string } }) => set({ [name]: event.target.value }),
  });

  /** False when it was not saved: the dialog stays, and says what it lacks. */
  const save = async (): Promise<boolean> => {
    const input = reservationInput(form);

    if (!input || isSaving) {
      fields.current?.reportValidity();
      return false;
    }

    setSaving(true);

    try {
      await onSave(input);
      return true;
    } catch {
      // Whoever saves has said why.
      setSaving(false);
      return false;
    }
  };

  useUnsavedGuard(!isSameJson(form, before), isSaving ? stillSaving : save);

  return (
    <ModalShell
      title={tr(edited ? "Modifier la reservation" : "Nouvelle reservation")}
      onClose={onClose}
      onEscape={() => guardedNavigate(onClose)}
      maxWidth="max-w-xl"
      footer={
        <div className={ds.dialogActions}>
          <POSButton variant="secondary" onClick={onClose}>
            {tr("Annuler")}
          </POSButton>
          <POSButton type="submit" form={`${id}form`} disabled={isSaving || form.customerName.trim() === ""}>
            {isSaving ? tr("Enregistrement...") : tr(edited ? "Modifier" : "Creer")}
          </POSButton>
        </div>
      }
    >
      <form
        ref={fields}
        id={`${id}form`}
        onSubmit={(event) => {
          event.preventDefault();
          void save();
        }}
        className="grid gap-4 sm:grid-cols-2"
      >
        <div className="sm:col-span-2">
          <Labelled id={`${id}customerName`} label={tr("Nom du client *")}>
            <input
              {...field("customerName")}
              required
              maxLength={200}
              placeholder="Jean Dupont"
              className={ds.form.input}
            />
          </Labelled>
        </div>
        <Labelled id={`${id}phone`} label={tr("Telephone")}>
          <input {...field("phone")} type="tel" maxLength={50} placeholder="06 12 34 56 78" className={ds.form.input} />
        </Labelled>
        <Labelled id={`${id}email`} label={tr("Email")}>
          <input
            {...field("email")}
            type="email"
            maxLength={200}
            placeholder="client@exemple.fr"
            className={ds.form.input}
          />
        </Labelled>
        <Labelled label={tr("Date *")}>
          <DateField
            label={tr("Date")}
            todayLabel={tr("Aujourd'hui")}
            min={firstDay(edited)}
            value={form.date}
            onChange={(date) => date && set({ date })}
          />
        </Labelled>
        <Labelled label={tr("Heure *")}>
          <TimeField label={tr("Heure")} minuteStep={15} value={form.time} onChange={(time) => set({ time })} />
        </Labelled>
        <Labelled id={`${id}partySize`} label={tr("Nombre de personnes *")}>
          <input
            {...field("partySize")}
            type="number"
            inputMode="numeric"
            required
            min={1}
            max={MAX_PARTY}
            step={1}
            className={ds.form.input}
          />
        </Labelled>
        <Labelled id={`${id}source`} label={tr("Source")}>
          <select
            id={`${id}source`}
            value={form.source}
            onChange={(event) => set({ source: event.target.value as ReservationSource })}
            className={cn(ds.select, "w-full")}
          >
            {RESERVATION_SOURCES.map(({ key, label }) => (
              <option key={key} value={key}>
                {label()}
              </option>
            ))}
          </select>
        </Labelled>
        <div className="sm:col-span-2">
          <Labelled id={`${id}table`} label={tr("Table")}>
            <select
              id={`${id}table`}
              value={form.tableId}
              onChange={(event) => set({ tableId: event.target.value })}
              className={cn(ds.select, "w-full")}
            >
              <TableOptions chosen={form.tableId} />
            </select>
          </Labelled>
        </div>
        <div className="sm:col-span-2">
          <Labelled id={`${id}notes`} label={tr("Notes")}>
            <textarea
              {...field("notes")}
              rows={3}
              maxLength={2000}
              placeholder={tr("Allergie, occasion speciale...")}
              className={cn(ds.textarea, "w-full")}
            />
          </Labelled>
        </div>
      </form>
    </ModalShell>
  );
}
