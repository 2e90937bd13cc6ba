import { tr } from "@/i18n";
import { SettingsLoader, SettingsRow, SettingsSection } from "@/ui/settings";
import { TerminalAdvancedSettings } from "./TerminalAdvancedSettings";
import { TerminalCredentials } from "./TerminalCredentials";
import { TerminalMethodList } from "./TerminalMethodList";
import { TerminalRequirements } from "./TerminalRequirements";
import { TerminalStatusCard } from "./TerminalStatusCard";
import { useTpeConfig } from "./useTpeConfig";

/** How this restaurant takes cards. */
export function TPESection() {
  const terminal = useTpeConfig();
  /** Has no account and no reader of its own. */
  const isSimulated = terminal.provider === "simulator";

  return (
    <SettingsLoader
      of={terminal}
      title={tr("Terminal de paiement")}
      failure={tr("Impossible de charger la configuration TPE")}
    >
      {() => (
        <>
          <TerminalStatusCard terminal={terminal} />
          <TerminalMethodList terminal={terminal} />
          <TerminalRequirements terminal={terminal} />
          {!isSimulated && <TerminalCredentials terminal={terminal} />}
          {!isSimulated && terminal.provider !== "manual" && <TerminalAdvancedSettings terminal={terminal} />}
          <SettingsSection>
            <SettingsRow
              label={tr("Enregistrer la configuration")}
              disabled={terminal.isSaving}
              onClick={() => void terminal.save()}
            >
              {terminal.isSaving && tr("Enregistrement...")}
            </SettingsRow>
          </SettingsSection>
        </>
      )}
    </SettingsLoader>
  );
}
