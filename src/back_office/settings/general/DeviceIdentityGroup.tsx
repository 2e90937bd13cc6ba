import { Save } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { isSameJson } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { authStore } from "@/core/session/authStore";
import { changeServer } from "@/core/session/changeServer";
import { getDeviceName, setDeviceName } from "@/core/session/device";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { cn, ds, POSButton } from "@/ui/kit";
import { CollapsibleSettingsRow, InputRow, SettingsRow, SettingsSection } from "@/ui/settings";

function NameRow() {
  const [text, setText] = useState(getDeviceName);

  return (
    <InputRow
      plain
      label={tr("Nom")}
      placeholder={tr("Ex: Caisse principale")}
      maxLength={40}
      value={text}
      onChange={(event) => {
        setText(event.target.value);
        if (event.target.value.trim()) setDeviceName(event.target.value.trim());
      }}
    />
  );
}

/** Where this till prints what. */
function printingNow() {
  const { printerCaisse, printerKitchen, kitchenPrinterRoutes } = deviceSettingsStore.getState();
  return [printerCaisse, printerKitchen, kitchenPrinterRoutes];
}

async function renameTill(id: string | null) {
  const { orderNumberSettings, pullRemoteForCurrentContext, setPosId } = deviceSettingsStore.getState();
  // The server has counted on in this till's own range, which goes with it.
  if (orderNumberSettings.mode === "cyclic" && ConnectionStore.getState().isServerReachable)
    await pullRemoteForCurrentContext();
  const before = printingNow();
  setPosId(id);
  if (!isSameJson(before, printingNow()))
    toast(tr("Cette caisse reprend les imprimantes et zones qu'elle avait sous ce nom : vérifiez-les."), "warning");
}

/** It applies once it is whole, not letter by letter. */
function TillIdRow() {
  const posId = useStore(deviceSettingsStore, (state) => state.posId);
  const [text, setText] = useState<string>();

  const apply = async () => {
    const typed = text?.trim();
    if (typed !== undefined && typed !== (posId ?? "")) await renameTill(typed || null);
    // What was typed since then is the next name.
    setText((current) => (current === text ? undefined : current));
  };

  return (
    <InputRow
      plain
      label={tr("Identifiant caisse")}
      placeholder={tr("Ex: CAISSE-01")}
      maxLength={30}
      value={text ?? posId ?? ""}
      onChange={(event) => setText(event.target.value)}
      onBlur={() => void apply()}
      onKeyDown={(event) => event.key === "Enter" && void apply()}
    />
  );
}

const SAVED_MS = 2000;

function ServerAddress() {
  const apiUrl = useStore(authStore, (state) => state.apiUrl);
  const [text, setText] = useState(apiUrl);
  const [state, setState] = useState<{ isChecking?: boolean; isSaved?: boolean; problem?: string }>({});
  const { isChecking = false, isSaved = false, problem } = state;
  useEffect(() => {
    if (!isSaved) return;
    const timer = setTimeout(() => setState({}), SAVED_MS);
    return () => clearTimeout(timer);
  }, [isSaved]);

  const save = async () => {
    setState({ isChecking: true });
    const found = await changeServer(text);
    setState(found ? { problem: found } : { isSaved: true });
  };

  const saveLabel = () => {
    if (isSaved) return tr("Enregistre !");
    return isChecking ? tr("Vérification...") : tr("Enregistrer");
  };

  return (
    <div className="flex flex-col gap-3">
      <p className="text-sm text-warning">
        {tr("A modifier uniquement sur indication de ton support technique.")}{" "}
        {tr("Un autre serveur demande de se reconnecter.")}
      </p>
      <div className="flex flex-wrap gap-2">
        <input
          type="url"
          dir="ltr"
          aria-label={tr("Adresse du serveur")}
          aria-invalid={problem !== undefined}
          value={text}
          onChange={(event) => {
            setText(event.target.value);
            setState({});
          }}
          className={cn(ds.input, "h-12 min-w-52 flex-1", problem && "border-error")}
        />
        <POSButton disabled={isChecking} onClick={() => void save()}>
          <Save aria-hidden size={18} />
          {saveLabel()}
        </POSButton>
      </div>
      {problem && (
        <p role="alert" className="text-sm font-semibold text-error">
          {problem}
        </p>
      )}
    </div>
  );
}

/** What this device is called, and whom it talks to. */
export function DeviceIdentityGroup() {
  const isReachable = useStore(ConnectionStore, (state) => state.isServerReachable);
  const { can } = usePermissions();

  return (
    <SettingsSection title={tr("Appareil")}>
      <NameRow />
      <SettingsRow label={tr("État")}>
        <span className={cn(ds.badge.base, isReachable ? ds.badge.success : ds.badge.error)}>
          <span aria-hidden className="size-2 rounded-full bg-current" />
          {isReachable ? tr("En ligne") : tr("Hors ligne")}
        </span>
      </SettingsRow>
      <TillIdRow />
      {can("access_settings") && (
        <CollapsibleSettingsRow label={tr("Adresse du serveur")} value={tr("Réglage avancé")}>
          <ServerAddress />
        </CollapsibleSettingsRow>
      )}
    </SettingsSection>
  );
}
