import { type ReactNode, useState } from "react";
import { SettingsRow } from "./SettingsRow";

interface CollapsibleSettingsRowProps {
  label: string;
  value?: ReactNode;
  icon?: ReactNode;
  defaultOpen?: boolean;
  children: ReactNode;
}

/** A row that opens onto more of them. */
export function CollapsibleSettingsRow({
  label,
  value,
  icon,
  defaultOpen = false,
  children,
}: CollapsibleSettingsRowProps) {
  const [isOpen, setOpen] = useState(defaultOpen);

  return (
    <div>
      <SettingsRow label={label} icon={icon} expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        {value}
      </SettingsRow>
      {isOpen && <div className="border-t border-border bg-surface-2/40 p-4">{children}</div>}
    </div>
  );
}
