/*
 * Shows the restaurant's tills, kiosks and screens with their status, then this till's own
 * identity and peripherals. Devices and kiosks are loaded together with the server's time, and
 * statuses are worked out against that moment. They therefore change on a reload, not as time
 * passes. This till's part comes from local settings and is drawn even while the list is loading
 * or has failed.
 */
import { MonitorSmartphone } from "lucide-react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { KIOSK_STATUS_LABELS, kioskStatus } from "@/back_office/kiosks/kiosk";
import { fetchKiosks } from "@/back_office/kiosks/kioskService";
import { fetchDevices } from "@/core/device/devices";
import { reportError } from "@/core/errors/reportError";
import { getDeviceId, getDeviceName } from "@/core/session/device";
import { serverTime } from "@/core/time/clock";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { DRAWER_MODE_LABELS } from "@/settings/device/preferenceOptions";
import { useLoaded } from "@/ui/page/useLoaded";
import { SettingsRow, SettingsSection, ToneIcon } from "@/ui/settings";
import { useSectionLink } from "../screen/offeredSections";
import { RefreshRow } from "../screen/RefreshRow";
import { DeviceGroup, DeviceStatusRow } from "./DeviceGroup";

async function loadDevices() {
  try {
    // The kiosks are allowed to fail: they become an empty list and the devices still show. A
    // failure of the devices fails the whole load.
    const [devices, kiosks] = await Promise.all([fetchDevices(), fetchKiosks().catch(() => [])]);
    // Read after both answers are in, and from the server's clock, so a till whose own clock is
    // off doesn't misjudge who is online.
    return { devices, kiosks, now: serverTime() };
  } catch (error) {
    reportError("DevicesSection:load", error);
    throw error;
  }
}

/** What is plugged into this till, each leading to its own setting. */
function PeripheralsOfTill() {
  const navigate = useNavigate();
  // `link` gives the props that make a row lead to a section, with an optional tab, and they are
  // spread onto the row.
  const link = useSectionLink((address) => void navigate(address));
  const { printerCaisse, printerKitchen, cashDrawerMode } = useStore(deviceSettingsStore);
  // Null and an empty path both read as not configured. It tells that a printer was chosen, not
  // that it answers.
  const printer = (path: string | null) => (path ? tr("Imprimante choisie") : tr("Non configuré"));

  return (
    <SettingsSection title={tr("Périphériques")} footer={tr("Ils se règlent dans Tickets & impression et Paiement.")}>
      <SettingsRow label={tr("Ticket comptoir")} {...link("impression", "&tab=printers")}>
        {printer(printerCaisse)}
      </SettingsRow>
      <SettingsRow label={tr("Bon cuisine")} {...link("impression", "&tab=routing")}>
        {printer(printerKitchen)}
      </SettingsRow>
      <SettingsRow label={tr("Tiroir-caisse")} {...link("impression", "&tab=drawer")}>
        {DRAWER_MODE_LABELS()[cashDrawerMode]}
      </SettingsRow>
      <SettingsRow label={tr("Terminal de paiement")} {...link("paiement")} />
    </SettingsSection>
  );
}

/** All the restaurant's hardware, and whether it is there. */
export function DevicesSection() {
  const { value, error, isLoading, reload } = useLoaded("devices", loadDevices);
  // False before anything is loaded, since `undefined === 0` is false; the message about no
  // devices can't flash up early.
  const hasNone = value?.devices.length === 0 && value.kiosks.length === 0;
  // Draws nothing without a value. A kind with no devices also vanishes, because `DeviceGroup`
  // returns null for an empty list.
  const group = (type: string, title: string) =>
    value && (
      <DeviceGroup title={title} devices={value.devices.filter((device) => device.type === type)} now={value.now} />
    );

  // The error stands beside the groups, not in their place, so a value that is still held stays
  // visible. The identifier loses its "caisse-" prefix and is cut to 8 characters:
  // "caisse-1a2b3c4d-5e6f" shows as "1a2b3c4d".
  return (
    <>
      {error !== undefined && (
        <SettingsSection>
          <SettingsRow
            tone="danger"
            label={tr("Impossible de charger les appareils")}
            description={tr("Vérifie la connexion au serveur puis réessaie.")}
          />
        </SettingsSection>
      )}
      {group("CAISSE", tr("Caisses"))}
      {value && value.kiosks.length > 0 && (
        <SettingsSection title={tr("Bornes")}>
          {value.kiosks.map((kiosk) => {
            // Measured against the loaded time, like the devices. Any status other than "online"
            // gets the warning colour.
            const status = kioskStatus(kiosk, value.now);

            return (
              <DeviceStatusRow
                key={kiosk.id}
                icon={<ToneIcon icon={MonitorSmartphone} tone="coral" />}
                name={kiosk.name}
                subtitle={kiosk.serialNumber}
                pill={{ label: KIOSK_STATUS_LABELS[status], tone: status === "online" ? "success" : "warning" }}
              />
            );
          })}
        </SettingsSection>
      )}
      {group("KDS", "KDS")}
      {group("QUEUE_DISPLAY", "CDS")}
      {!isLoading && error === undefined && hasNone && (
        <SettingsSection title={tr("Appareils du restaurant")}>
          <SettingsRow
            label={tr("Aucun appareil enregistré")}
            description={tr("Les caisses et écrans apparaissent ici dès qu'ils se connectent.")}
          />
        </SettingsSection>
      )}
      <SettingsSection title={tr("Cet appareil")}>
        <SettingsRow label={tr("Nom")}>{getDeviceName()}</SettingsRow>
        <SettingsRow label={tr("Identifiant")}>
          <span className="font-mono">
            {getDeviceId()
              .replace(/^caisse-/, "")
              .slice(0, 8)}
          </span>
        </SettingsRow>
      </SettingsSection>
      <PeripheralsOfTill />
      <SettingsSection footer={tr("Les bornes se gèrent dans le module Borne.")}>
        <RefreshRow isLoading={isLoading} onRefresh={reload} />
      </SettingsSection>
    </>
  );
}
