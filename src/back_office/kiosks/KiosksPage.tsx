import { ArrowLeft, LayoutTemplate, MonitorSmartphone, SlidersHorizontal, Tags } from "lucide-react";
import { useState } from "react";
import { tr } from "@/i18n";
import { cn, ds, ModuleHeader, PageBody } from "@/ui/kit";
import { WelcomeCarousel } from "./carousel/WelcomeCarousel";
import { KioskSettings } from "./display/KioskSettings";
import { KioskControlTab } from "./KioskControlTab";
import { KioskFleetTab } from "./KioskFleetTab";
import type { PairingCode } from "./kioskService";
import { KioskProfilesTab } from "./profiles/KioskProfilesTab";
import { useKioskFleet } from "./useKioskFleet";

const kioskTabs = () =>
  [
    { id: "kiosks", label: tr("Bornes"), icon: <MonitorSmartphone aria-hidden size={18} /> },
    { id: "profiles", label: tr("Profils"), icon: <Tags aria-hidden size={18} /> },
    { id: "visuals", label: tr("Visuels"), icon: <LayoutTemplate aria-hidden size={18} /> },
    { id: "control", label: tr("Pilotage"), icon: <SlidersHorizontal aria-hidden size={18} /> },
  ] as const;

type TabId = ReturnType<typeof kioskTabs>[number]["id"];

/** The page has no navigation bar, and an installed till no other way back. */
const BackToModules = () => (
  <a href="#/more" aria-label={tr("Retour")} title={tr("Retour")} className={cn(ds.iconButton, "-ms-3")}>
    <ArrowLeft aria-hidden size={20} className="rtl:-scale-x-100" />
  </a>
);

/** The restaurant's self-order kiosks: whether they work, what they offer and what they show. */
export function KiosksPage() {
  const [active, setActive] = useState<TabId>("kiosks");
  const [search, setSearch] = useState("");
  const [pairing, setPairing] = useState<PairingCode>();
  const fleet = useKioskFleet();

  return (
    <div className="flex h-full flex-col bg-background text-main">
      <ModuleHeader
        title={tr("Borne")}
        leading={<BackToModules />}
        settings="borne"
        tabs={kioskTabs()}
        active={active}
        onChange={setActive}
      />
      {/* No bar below: the floating buttons would lie on the last row, where one saves. */}
      <PageBody key={active} className="gap-6 pb-36 *:max-w-7xl">
        {active === "kiosks" && (
          <KioskFleetTab fleet={fleet} search={search} onSearch={setSearch} pairing={pairing} onPairing={setPairing} />
        )}
        {active === "profiles" && <KioskProfilesTab kiosks={fleet.kiosks} />}
        {active === "visuals" && (
          <>
            <WelcomeCarousel />
            <KioskSettings />
          </>
        )}
        {active === "control" && (
          <KioskControlTab
            kiosks={fleet.kiosks}
            isUnknown={fleet.isUnknown && !fleet.isFirstLoad}
            busy={fleet.running !== null}
            onSetLocked={fleet.setLocked}
            onSetAllLocked={fleet.setAllLocked}
            onSetCardPayment={fleet.setCardPayment}
            onSetAllCardPayment={fleet.setAllCardPayment}
          />
        )}
      </PageBody>
    </div>
  );
}
