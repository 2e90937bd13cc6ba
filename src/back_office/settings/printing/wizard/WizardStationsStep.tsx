import { Check, Plus, X } from "lucide-react";
import { type FormEvent, useState } from "react";
import { tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import {
  addWizardZone,
  DEFAULT_STATIONS,
  isStationTaken,
  removeWizardZone,
  type ZoneWizardState,
} from "../model/zoneWizard";

export function WizardStationsStep({
  state,
  onChange,
}: {
  state: ZoneWizardState;
  onChange: (state: ZoneWizardState) => void;
}) {
  const [text, setText] = useState("");

  const submit = (event: FormEvent) => {
    event.preventDefault();
    onChange(addWizardZone(state, text));
    setText("");
  };

  return (
    <>
      {/* As high as for the usual stations: nothing below moves away from a finger that takes one after the other. */}
      {state.zones.length === 0 ? (
        <p className="flex min-h-26 items-center justify-center rounded-lg border border-dashed border-border px-4 text-center text-sm text-muted sm:min-h-12">
          {tr("Aucun poste pour l’instant. Ajoute au moins la cuisine.")}
        </p>
      ) : (
        <ul className="flex min-h-26 flex-wrap content-start gap-2 sm:min-h-12">
          {state.zones.map(({ id, name }) => (
            <li key={id} className="flex min-h-12 items-center rounded-lg border border-border bg-surface ps-3">
              <span className="min-w-0 flex-1 font-semibold wrap-anywhere text-main">{name}</span>
              <button
                type="button"
                aria-label={tr("Retirer {{p0}}", { p0: name })}
                title={tr("Retirer {{p0}}", { p0: name })}
                onClick={() => onChange(removeWizardZone(state, id))}
                className={ds.iconButton}
              >
                <X aria-hidden size={20} />
              </button>
            </li>
          ))}
        </ul>
      )}
      <div className="flex flex-wrap gap-2">
        {DEFAULT_STATIONS().map((name) => {
          const isTaken = isStationTaken(state.zones, name);
          const Icon = isTaken ? Check : Plus;

          return (
            <POSButton
              key={name}
              variant="secondary"
              // It only keeps its place: the list above says the rest.
              disabled={isTaken}
              aria-hidden={isTaken}
              onClick={() => onChange(addWizardZone(state, name))}
            >
              <Icon aria-hidden size={18} />
              {name}
            </POSButton>
          );
        })}
      </div>
      <form onSubmit={submit} className="flex gap-2">
        <input
          aria-label={tr("Nom du poste")}
          placeholder={tr("Autre poste : Grill, Sushi…")}
          maxLength={100}
          value={text}
          onChange={(event) => setText(event.target.value)}
          className={cn(ds.input, "h-12 min-w-0 flex-1")}
        />
        <POSButton type="submit" disabled={text.trim() === ""}>
          {tr("Ajouter")}
        </POSButton>
      </form>
    </>
  );
}
