import { Info, LogOut, Power, RotateCw } from "lucide-react";
import { useNavigate } from "react-router";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { tr } from "@/i18n";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { guardedNavigate } from "@/ui/unsaved";
import { AccountDeletionCard } from "./AccountDeletionCard";
import { SystemDiagnostics } from "./SystemDiagnostics";
import { useSignOut } from "./useSignOut";

/** The signed-in account, and how the till is doing. */
export function SystemSection() {
  const navigate = useNavigate();
  const app = getDesktopShell()?.app;
  const signOut = useSignOut();

  return (
    <>
      <SettingsSection title={tr("Mon compte")}>
        <SettingsRow
          icon={<Info aria-hidden size={20} />}
          label={tr("A propos & mentions legales")}
          onClick={() => guardedNavigate(() => void navigate("/about"))}
        />
        <SettingsRow
          icon={<LogOut aria-hidden size={20} className="text-error" />}
          tone="danger"
          label={tr("Deconnexion")}
          onClick={signOut}
        />
      </SettingsSection>
      <AccountDeletionCard />
      <SettingsSection
        title={tr("Diagnostic de l'application")}
        footer={tr("Etat de la connexion et des services utilises par la caisse.")}
      >
        <SystemDiagnostics />
      </SettingsSection>
      {app && (
        <SettingsSection title={tr("Application")}>
          <SettingsRow
            icon={<RotateCw aria-hidden size={20} />}
            label={tr("Redemarrer l'application")}
            onClick={() => void app.restart()}
          />
          <SettingsRow
            icon={<Power aria-hidden size={20} />}
            label={tr("Quitter l'application")}
            onClick={() => void app.quit()}
          />
        </SettingsSection>
      )}
    </>
  );
}
