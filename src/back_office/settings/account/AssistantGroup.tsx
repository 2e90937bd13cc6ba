import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { notifStore } from "@/core/notify/notifStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import { tr } from "@/i18n";
import { SettingsSection, SettingsToggleRow, useSettingsDraft } from "@/ui/settings";
import { assistantSwitch } from "../../assistant/assistantSwitch";

interface AssistantSetting {
  aiAssistantEnabled: boolean;
}

const PATH = "/api/admin/settings/ai-assistant";

/** A server that does not know the switch has the assistant on. */
const readSetting = ({ aiAssistantEnabled }: Partial<AssistantSetting>): AssistantSetting => ({
  aiAssistantEnabled: aiAssistantEnabled ?? true,
});

async function fetchAiAssistantEnabled(): Promise<AssistantSetting> {
  try {
    return readSetting((await getClient().get<Partial<AssistantSetting>>(PATH)).data);
  } catch (error) {
    reportError("AssistantGroup:load", error);
    throw error;
  }
}

async function saveAiAssistantEnabled(setting: AssistantSetting): Promise<AssistantSetting> {
  const isHere = sameRestaurant();
  const saved = readSetting((await getClient().put<Partial<AssistantSetting>>(PATH, setting)).data);
  if (isHere()) assistantSwitch.getState().receive(saved.aiAssistantEnabled);
  return saved;
}

/** Whether the restaurant's people are offered the assistant. Not there until that is known. */
export function AssistantGroup() {
  const { can } = usePermissions();
  const { values, apply } = useSettingsDraft<AssistantSetting>("ai-assistant", {
    load: fetchAiAssistantEnabled,
    save: saveAiAssistantEnabled,
    onRefused: (error) => {
      reportError("AssistantGroup:save", error);
      notifStore.getState().addNotif(tr("Impossible de modifier l'assistant IA"), "error");
    },
  });

  if (!values) return null;

  return (
    <SettingsSection
      title={tr("Assistant")}
      footer={tr("La bulle d'aide intelligente s'affiche en bas à droite de la caisse.")}
    >
      <SettingsToggleRow
        label={tr("Assistant IA")}
        description={tr("Pose tes questions en langage courant.")}
        checked={values.aiAssistantEnabled}
        disabled={!can("access_settings")}
        onChange={(aiAssistantEnabled) => void apply({ aiAssistantEnabled })}
      />
    </SettingsSection>
  );
}
