import { ChefHat, Plus, X } from "lucide-react";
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
      {state.zones.length === 0 ? (
        <p className="rounded-lg border border-dashed border-border px-4 py-5 text-center text-sm text-muted">
          {tr("Aucun poste pour l’instant. Ajoute au moins la cuisine.")}
        </p>
      ) : (
        <ul className="divide-y divide-border rounded-lg border border-border bg-surface">
          {state.zones.map(({ id, name }) => (
            <li key={id} className="flex items-center gap-3 py-1.5 ps-4 pe-2">
              <ChefHat aria-hidden size={20} className="shrink-0 text-muted" />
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
        {DEFAULT_STATIONS()
          .filter((name) => !isStationTaken(state.zones, name))
          .map((name) => (
            <POSButton key={name} variant="secondary" onClick={() => onChange(addWizardZone(state, name))}>
              <Plus aria-hidden size={18} />
              {name}
            </POSButton>
          ))}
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
