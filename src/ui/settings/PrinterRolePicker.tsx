import { Check, Printer } from "lucide-react";
import { tr } from "@/i18n";
import { SettingsRow, SettingsSection } from "./SettingsRow";

export interface PrinterEntry {
  /** The printer's address: what identifies it. */
  path: string;
  name: string;
  type?: string;
}

export interface PrinterRolePickerProps {
  label: string;
  selected: string | null | undefined;
  printers: readonly PrinterEntry[];
  /** Given the path that is already chosen, the caller clears the role. */
  onSelect: (path: string) => void;
}

export function PrinterRolePicker({ label, selected, printers, onSelect }: PrinterRolePickerProps) {
  return (
    <SettingsSection title={label}>
      {printers.length === 0 && (
        <SettingsRow
          icon={<Printer aria-hidden size={20} />}
          label={selected || tr("Aucune imprimante ajoutee pour l'instant")}
        />
      )}
      {printers.map((printer) => (
        <SettingsRow
          key={printer.path}
          icon={<Printer aria-hidden size={20} />}
          label={printer.name}
          description={printer.path}
          onClick={() => onSelect(printer.path)}
        >
          {printer.path === selected && (
            <Check role="img" aria-label={tr("Imprimante choisie")} size={20} className="text-action-text" />
          )}
        </SettingsRow>
      ))}
      {selected && <SettingsRow tone="danger" label={tr("Retirer le role")} onClick={() => onSelect(selected)} />}
    </SettingsSection>
  );
}
