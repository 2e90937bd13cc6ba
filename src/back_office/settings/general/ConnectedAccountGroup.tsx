import { useStore } from "zustand";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { SettingsRow, SettingsSection } from "@/ui/settings";

export function ConnectedAccountGroup() {
  const user = useStore(authStore, (state) => state.user);

  return (
    <SettingsSection title={tr("Compte connecté")}>
      <SettingsRow label={tr("Email")}>
        <span className="truncate">{user?.email || "—"}</span>
      </SettingsRow>
      <SettingsRow label={tr("Rôle")}>{user?.role || "—"}</SettingsRow>
    </SettingsSection>
  );
}
