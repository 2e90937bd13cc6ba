import { toggled } from "@/core/lib/toggled";
import { tr } from "@/i18n";
import { TimeField } from "@/ui/date";
import { cn, ds, Panel, ToggleSwitch } from "@/ui/kit";
import type { Kiosk } from "../kiosk";
import { type KioskCategory, type KioskProfileInput, profileHoursLabel } from "./kioskProfiles";

export interface KioskProfileEditorProps {
  input: KioskProfileInput;
  onChange: (input: KioskProfileInput) => void;
  categories: readonly KioskCategory[];
  kiosks: readonly Kiosk[];
  /** The ids of the kiosks that it applies to. */
  assigned: readonly string[];
  onAssign: (ids: string[]) => void;
}

interface ProfileSwitchRowProps {
  label: string;
  hint: string;
  on: boolean;
  onToggle: () => void;
}

const ProfileSwitchRow = ({ label, hint, on, onToggle }: ProfileSwitchRowProps) => (
  <div className="flex items-center justify-between gap-4 py-1.5">
    <p>
      <span className="block font-medium">{label}</span>
      <span className="block text-sm text-muted">{hint}</span>
    </p>
    <ToggleSwitch size="settings" label={label} checked={on} onChange={onToggle} />
  </div>
);

interface ChipProps {
  label: string;
  pressed: boolean;
  isStruckThrough?: boolean;
  onClick: () => void;
}

const Chip = ({ label, pressed, isStruckThrough = false, onClick }: ChipProps) => (
  <button
    type="button"
    aria-pressed={pressed}
    onClick={onClick}
    className={cn(
      "focus-halo min-h-11 rounded-md border px-4 text-sm font-semibold transition-colors",
      pressed ? "border-action bg-action/10 text-action-text" : "border-border text-muted can-hover:text-main",
      isStruckThrough && "line-through",
    )}
  >
    {label}
  </button>
);

const heading = cn(ds.text.sectionTitle, "mb-3");
const note = "mt-3 text-sm text-muted";

export function KioskProfileEditor({
  input,
  onChange,
  categories,
  kiosks,
  assigned,
  onAssign,
}: KioskProfileEditorProps) {
  const { serviceModes, hiddenCategoryIds, flow } = input;

  const toggleMode = (mode: keyof typeof serviceModes) => {
    const next = { ...serviceModes, [mode]: !serviceModes[mode] };
    if (next.dineIn || next.takeaway) onChange({ ...input, serviceModes: next });
  };

  return (
    <>
      <Panel>
        <label className="flex flex-col gap-1.5 text-sm font-semibold">
          {tr("Nom du profil")}
          <input
            maxLength={60}
            value={input.name}
            onChange={({ target }) => onChange({ ...input, name: target.value })}
            className={cn(ds.form.input, "font-normal")}
          />
        </label>
        <div className="mt-4 flex flex-wrap items-center gap-2 text-sm">
          {tr("De")}
          <TimeField
            label={tr("Heure de début")}
            clearable
            value={input.hoursFrom ?? ""}
            onChange={(time) => onChange({ ...input, hoursFrom: time || null })}
          />
          {tr(" à ")}
          <TimeField
            label={tr("Heure de fin")}
            clearable
            value={input.hoursTo ?? ""}
            onChange={(time) => onChange({ ...input, hoursTo: time || null })}
          />
          <span className={cn(ds.badge.base, ds.badge.action)}>{profileHoursLabel(input)}</span>
        </div>
        <p className={note}>{tr("Hors de cette plage, la borne affiche son menu complet.")}</p>
      </Panel>
      <Panel>
        <h3 className={heading}>{tr("Appliqué à")}</h3>
        <div className="flex flex-wrap gap-2">
          {kiosks.length === 0 && <p className="text-sm text-muted">{tr("Aucune borne.")}</p>}
          {kiosks.map(({ id, name }) => (
            <Chip
              key={id}
              label={name}
              pressed={assigned.includes(id)}
              onClick={() => onAssign(toggled(assigned, id))}
            />
          ))}
        </div>
      </Panel>
      <Panel>
        <h3 className={heading}>{tr("Modes de service proposés")}</h3>
        <div className="flex flex-wrap gap-2">
          <Chip label={tr("Sur place")} pressed={serviceModes.dineIn} onClick={() => toggleMode("dineIn")} />
          <Chip label={tr("À emporter")} pressed={serviceModes.takeaway} onClick={() => toggleMode("takeaway")} />
        </div>
        <p className={note}>
          {tr("Au moins un mode reste proposé. Les modes disponibles suivent aussi Réglages › Menu.")}
        </p>
      </Panel>
      <Panel>
        <h3 className={heading}>{tr("Catégories affichées")}</h3>
        <div className="flex flex-wrap gap-2">
          {categories.map(({ id, name }) => {
            const isHidden = hiddenCategoryIds.includes(id);

            return (
              <Chip
                key={id}
                label={name}
                pressed={!isHidden}
                isStruckThrough={isHidden}
                onClick={() => onChange({ ...input, hiddenCategoryIds: toggled(hiddenCategoryIds, id) })}
              />
            );
          })}
        </div>
        <p className={note}>{tr("Touchez une catégorie pour la masquer sur ces bornes.")}</p>
      </Panel>
      <Panel>
        <h3 className={heading}>{tr("Parcours client")}</h3>
        <ProfileSwitchRow
          label={tr("Proposer des suggestions")}
          hint={tr("Boisson ou dessert proposé après l'ajout d'un produit")}
          on={flow.upsell}
          onToggle={() => onChange({ ...input, flow: { ...flow, upsell: !flow.upsell } })}
        />
        <ProfileSwitchRow
          label={tr("Identification fidélité")}
          hint={tr("Numéro de téléphone · cagnotte utilisable")}
          on={flow.loyalty}
          onToggle={() => onChange({ ...input, flow: { ...flow, loyalty: !flow.loyalty } })}
        />
      </Panel>
    </>
  );
}
