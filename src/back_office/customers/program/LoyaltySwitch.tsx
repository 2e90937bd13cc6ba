import { customerTranslate } from "@/customers/i18n";
import { ToggleSwitch } from "@/ui/kit";

interface LoyaltySwitchProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  label?: string;
}

export const LoyaltySwitch = ({ checked, onChange, label }: LoyaltySwitchProps) => (
  <span className="flex shrink-0 items-center gap-2 text-sm font-semibold">
    <span aria-hidden>{checked ? customerTranslate("Activée") : customerTranslate("Désactivée")}</span>
    <ToggleSwitch checked={checked} onChange={onChange} label={label ?? customerTranslate("Activer la fidélité")} />
  </span>
);

interface LoyaltySwitchRowProps extends Required<LoyaltySwitchProps> {
  title: string;
  note: string;
}

/** A switch with what it does. */
export const LoyaltySwitchRow = ({ title, note, ...control }: LoyaltySwitchRowProps) => (
  <div className="flex items-center justify-between gap-4">
    <div className="min-w-0">
      <p className="font-semibold">{title}</p>
      <p className="text-sm text-muted">{note}</p>
    </div>
    <LoyaltySwitch {...control} />
  </div>
);
