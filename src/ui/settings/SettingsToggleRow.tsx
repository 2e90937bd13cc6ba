import type { ReactNode } from "react";
import { ToggleSwitch } from "../kit/ToggleSwitch";
import { SettingsRow } from "./SettingsRow";

export interface SettingsToggleRowProps {
  label: string;
  description?: ReactNode;
  icon?: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  className?: string;
}

export function SettingsToggleRow({
  label,
  description,
  icon,
  checked,
  onChange,
  disabled,
  className,
}: SettingsToggleRowProps) {
  return (
    <SettingsRow label={label} description={description} icon={icon}>
      <ToggleSwitch
        size="settings"
        label={label}
        checked={checked}
        onChange={onChange}
        {...(disabled === undefined ? {} : { disabled })}
        {...(className ? { className } : {})}
      />
    </SettingsRow>
  );
}
