/*
 * Shows how orders are numbered as three summary tiles, which open the rows that change it. The
 * settings come in through numbers, and each edit leaves as a small patch through onChange, so the
 * panel keeps no copy of them. Only the next number of the day is loaded here, because the
 * settings do not hold it. A typed number stays as local text in its row until the field is left
 * or Enter is pressed, and only then joins the same path of patches.
 */
import { useState } from "react";
import { getClient } from "@/core/http/client";
import type { OrderNumberSettings } from "@/core/orders/orderNumbers";
import { getDeviceId } from "@/core/session/device";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { ds } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { InputRow, SegmentedChoiceRow, SettingsSection } from "@/ui/settings";

interface OrderNumberingPanelProps {
  numbers: OrderNumberSettings;
  /**
   * A patch names only the field that was edited, such as { mode } or { min }. The receiver has to
   * merge it with the rest.
   */
  onChange: (patch: Partial<OrderNumberSettings>) => void;
}

/**
 * All tills count on in the same numbers of the day, and the server does for those of a range: what this device last
 * read is old. A plain server does not say which number of the day is next.
 */
async function readNextOfDay(): Promise<number | undefined> {
  // Both requests start together and both must succeed, since Promise.all rejects as soon as one
  // fails. Only the first answer is read; the pull is awaited but its result is dropped. The
  // device id is encoded so that a character such as "/" cannot change the path.
  const [{ data }] = await Promise.all([
    getClient().get<{ nextOrderOfDay?: number }>(`/api/device/settings/${encodeURIComponent(getDeviceId())}`),
    deviceSettingsStore.getState().pullRemoteForCurrentContext(),
  ]);

  return data.nextOrderOfDay;
}

/**
 * In cyclic mode the next number comes from the settings, so an edit shows at once: min 1, max 99
 * and next 42 read as "De 1 à 99" and "42". In daily mode it comes from nextOfDay, with a dash
 * while that is undefined; a 0 would still be shown, because ?? steps in only for null and
 * undefined.
 */
function summaryOf(
  { mode, min, max, next }: OrderNumberSettings,
  nextOfDay: number | undefined,
): Array<[label: string, value: string]> {
  const isCyclic = mode === "cyclic";

  return [
    [tr("Remise à zéro"), isCyclic ? tr("Cycle personnalisé") : tr("Chaque jour")],
    [tr("Plage"), isCyclic ? tr("De {{p0}} à {{p1}}", { p0: min, p1: max }) : tr("De 1 à [fin]")],
    [tr("Prochain numéro"), String(isCyclic ? next : (nextOfDay ?? "—"))],
  ];
}

/** Out of bounds a number is brought inside, but only once it is typed: "12" begins with a 1. */
function NumberRow({
  label,
  value,
  min,
  max,
  onChange,
}: {
  label: string;
  value: number;
  min: number;
  max: number;
  onChange: (value: number) => void;
}) {
  // Undefined means that nobody is typing and the row shows value. Any string takes over, even an
  // empty one, so the field can be cleared while typing.
  const [text, setText] = useState<string>();

  const take = () => {
    // The typed number goes on as it is: min and max are only handed to the input, and an emptied
    // field gives 0, since Number("") is 0.
    if (text !== undefined) onChange(Number(text));
    // Dropping the text makes the row show value again, with whatever the receiver made of the
    // number. It also keeps a blur after Enter from sending the same number twice.
    setText(undefined);
  };

  return (
    <InputRow
      type="number"
      inputMode="numeric"
      label={label}
      min={min}
      max={max}
      value={text ?? value}
      onChange={(event) => setText(event.target.value)}
      onBlur={take}
      onKeyDown={(event) => event.key === "Enter" && take()}
    />
  );
}

/** The numbers that people call out. */
export function OrderNumberingPanel({ numbers, onChange }: OrderNumberingPanelProps) {
  // One flag serves all three tiles, so a click on any of them opens or closes the same rows.
  const [isOpen, setOpen] = useState(false);
  const { value: nextOfDay } = useLoaded("next", readNextOfDay);

  // The rows take their limits from one another: with min 10 and max 50, the end starts at 10 and
  // the next number gets 10 to 50.
  return (
    <section className="flex flex-col gap-3">
      <h3 className={ds.text.sectionTitle}>{tr("Numérotation des commandes")}</h3>
      <div className="grid gap-px overflow-hidden rounded-lg border border-border bg-border sm:grid-cols-3">
        {summaryOf(numbers, nextOfDay).map(([label, value]) => (
          <button
            key={label}
            type="button"
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
            className="bg-surface px-4 py-3 text-start transition-colors can-hover:bg-surface-2 focus-visible:-outline-offset-2"
          >
            <span className="block text-[13px] text-muted">{label}</span>
            <span className="block font-semibold tabular-nums text-main">{value}</span>
          </button>
        ))}
      </div>
      <p className="px-1 text-[13px] text-muted">
        {tr("Repère commun au ticket, au bon, à l'étiquette et au CDS. Sans impact sur les numéros de ticket fiscaux.")}
      </p>
      {isOpen && (
        <SettingsSection>
          <SegmentedChoiceRow
            label={tr("Remise à zéro")}
            options={[
              { value: "daily", label: tr("Chaque jour") },
              { value: "cyclic", label: tr("Cycle personnalisé") },
            ]}
            value={numbers.mode}
            onChange={(mode) => onChange({ mode })}
          />
          {numbers.mode === "cyclic" && (
            <>
              <NumberRow
                label={tr("Debut")}
                value={numbers.min}
                min={1}
                max={9999}
                onChange={(min) => onChange({ min })}
              />
              <NumberRow
                label={tr("Fin")}
                value={numbers.max}
                min={numbers.min}
                max={9999}
                onChange={(max) => onChange({ max })}
              />
              <NumberRow
                label={tr("Prochain ticket")}
                value={numbers.next}
                min={numbers.min}
                max={numbers.max}
                onChange={(next) => onChange({ next })}
              />
            </>
          )}
        </SettingsSection>
      )}
    </section>
  );
}
