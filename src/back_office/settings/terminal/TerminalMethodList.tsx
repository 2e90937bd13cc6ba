import { Check } from "lucide-react";
import { tr } from "@/i18n";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { SupportBadge } from "./SupportBadge";
import { TPE_FAMILIES, TPE_METHODS } from "./terminalMethods";
import type { TpeSettings } from "./useTpeConfig";

export function TerminalMethodList({
  terminal: { method: chosen, isOffered, chooseMethod },
}: {
  terminal: TpeSettings;
}) {
  return TPE_FAMILIES().map((family) => (
    <SettingsSection key={family.id} title={family.title}>
      {TPE_METHODS()
        .filter((method) => method.family === family.id && (!method.localOnly || isOffered(method)))
        .map((method) => (
          <SettingsRow
            key={method.id}
            label={method.title}
            description={
              <>
                {method.subtitle}
                {!isOffered(method) && (
                  <span className="block font-semibold text-error">{tr("Pas encore disponible sur ce serveur")}</span>
                )}
              </>
            }
            onClick={() => chooseMethod(method)}
          >
            {isOffered(method) && <SupportBadge support={method.support} />}
            {method.id === chosen.id && (
              <Check role="img" aria-label={tr("Selectionnee")} size={20} className="shrink-0 text-action-text" />
            )}
          </SettingsRow>
        ))}
    </SettingsSection>
  ));
}
