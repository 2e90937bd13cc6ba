import { CircleAlert, CircleCheck, RefreshCw } from "lucide-react";
import { tr, trPlural } from "@/i18n";
import { cn } from "@/ui/kit";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { SupportBadge } from "./SupportBadge";
import type { TpeSettings } from "./useTpeConfig";

/** Whether the terminal in use answers. */
export function TerminalStatusCard({ terminal }: { terminal: TpeSettings }) {
  const { values, method, isLoading, isTesting, isOffered, reload, testConnection } = terminal;
  const status = values?.state.status;
  const count = values?.state.readers.length ?? 0;

  return (
    <SettingsSection
      title={tr("Terminal de paiement")}
      footer={tr(
        "Choisis comment VARNO doit connecter le TPE : cloud officiel, app Android, passerelle bancaire ou mode manuel.",
      )}
    >
      <SettingsRow
        label={status?.connected ? tr("Connecte") : tr("A verifier")}
        description={
          <>
            {status?.displayName ?? tr("Aucun terminal charge")}
            {status?.message && <span className="block">{status.message}</span>}
          </>
        }
        icon={
          status?.connected ? (
            <CircleCheck aria-hidden size={20} className="text-success" />
          ) : (
            <CircleAlert aria-hidden size={20} className="text-warning" />
          )
        }
      />
      <SettingsRow label={tr("Methode choisie")}>
        {method.title}
        {isOffered(method) && <SupportBadge support={method.support} />}
      </SettingsRow>
      <SettingsRow
        label={tr("Lecteurs de carte")}
        description={tr("Choisis un lecteur detecte ou renseigne son identifiant.")}
      >
        {trPlural(count, "{{n}} détecté", "{{n}} détectés")}
      </SettingsRow>
      <SettingsRow
        label={isTesting ? tr("Verification...") : tr("Verifier la connexion")}
        disabled={isTesting || isLoading}
        onClick={() => void testConnection()}
      />
      <SettingsRow
        label={tr("Rafraichir")}
        icon={
          <RefreshCw aria-hidden size={18} className={cn(isLoading && "animate-spin motion-reduce:animate-none")} />
        }
        disabled={isLoading}
        onClick={reload}
      />
    </SettingsSection>
  );
}
