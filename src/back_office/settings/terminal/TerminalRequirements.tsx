import { Check, CircleCheck } from "lucide-react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import type { TpeSettings } from "./useTpeConfig";

const STATUS_TONES: Readonly<Record<string, "success" | "error">> = { online: "success", offline: "error" };

/** What the chosen method needs, and the readers that the server sees. */
export function TerminalRequirements({ terminal: { method, readers, form, edit } }: { terminal: TpeSettings }) {
  return (
    <>
      <SettingsSection title={method.title} footer={method.notes}>
        {method.requirements.map((requirement) => (
          <SettingsRow key={requirement} label={requirement} icon={<CircleCheck aria-hidden size={18} />} />
        ))}
      </SettingsSection>
      {readers.length > 0 && (
        <SettingsSection title={tr("Lecteurs detectes")}>
          {readers.map(({ id, label, serialNumber, status }) => (
            <SettingsRow
              key={id}
              label={label}
              description={`SN ${serialNumber || id}`}
              onClick={() => edit({ terminalId: id })}
            >
              <span className={cn(ds.badge.base, ds.badge[STATUS_TONES[status] ?? "neutral"])}>{status}</span>
              {form.terminalId === id && (
                <Check role="img" aria-label={tr("Choisi")} size={20} className="text-action-text" />
              )}
            </SettingsRow>
          ))}
        </SettingsSection>
      )}
    </>
  );
}
