import { ArrowRight } from "lucide-react";
import { useEffect, useState } from "react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { usePermissions } from "@/core/permissions/usePermissions";
import { fetchRestaurantInfo } from "@/core/session/accountService";
import { authStore, signedInRestaurant } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import { LazyPage } from "@/ui/page/LazyPage";
import { BackLink, SettingsAsideContext, ToneIcon } from "@/ui/settings";
import { guardedNavigate } from "@/ui/unsaved";
import { useSignOut } from "../account/useSignOut";
import { OfferedSectionsContext } from "./offeredSections";
import { type SettingsEntry, settingsSections, visibleSettingsSections } from "./sections";
import { SECTION_SCREENS } from "./sectionScreens";
import { SettingsSidebar } from "./SettingsSidebar";
import { useActiveSection } from "./useActiveSection";
import { useSettingsBadges } from "./useSettingsBadges";

/** These fill the width; the others are a column that is easy to read. */
const WIDE_SECTIONS: readonly string[] = ["impression", "suivi", "reservation"];

function SectionHeader({ section, onOpenModule }: { section: SettingsEntry; onOpenModule: (route: string) => void }) {
  const { moduleRoute } = section;

  return (
    <header className="flex flex-wrap items-center gap-4">
      <ToneIcon large tone={section.tone} icon={section.icon} />
      <div className="min-w-40 flex-1">
        <p className={ds.text.eyebrow}>{moduleRoute ? tr("Modules") : tr("Réglages")}</p>
        <h2 className="font-display text-2xl font-bold text-main">{section.label}</h2>
      </div>
      {moduleRoute && (
        <POSButton variant="secondary" onClick={() => onOpenModule(moduleRoute)}>
          {tr("Ouvrir le module")}
          <ArrowRight aria-hidden size={18} className="rtl:-scale-x-100" />
        </POSButton>
      )}
      <p className="w-full text-sm text-muted">{section.description}</p>
    </header>
  );
}

/** The name on the establishment's card, where the till does not know it yet. */
function useEstablishmentName(): string | undefined {
  const restaurantId = useStore(authStore, (state) => state.user?.restaurantId);
  const name = useStore(authStore, (state) => state.restaurantInfo?.name);
  useEffect(() => {
    if (!restaurantId || name) return;
    fetchRestaurantInfo().then(
      (info) => {
        if (signedInRestaurant() === restaurantId) authStore.getState().setRestaurantInfo(info);
      },
      (error: unknown) => reportError("SettingsPage:restaurantInfo", error),
    );
  }, [restaurantId, name]);
  return name;
}

/** Every setting of the restaurant and of this till, one section at a time. */
export function SettingsPage() {
  const navigate = useNavigate();
  const signOut = useSignOut();
  const { can } = usePermissions();
  const features = useStore(businessStore, (state) => state.features);
  const visible = visibleSettingsSections(settingsSections(), can, features);
  const { active, isOpen, visit } = useActiveSection(visible);
  const badges = useSettingsBadges();
  const establishmentName = useEstablishmentName();
  const [aside, setAside] = useState<HTMLElement | null>(null);
  const go = (address: string, replace = false) => guardedNavigate(() => void navigate(address, { replace }));

  return (
    <div className="flex h-full min-h-0 bg-background text-main">
      <SettingsSidebar
        sections={visible}
        activeSectionId={active?.id ?? "caisse"}
        onSectionChange={(id) => go(`/settings?section=${id}`, true)}
        // Without its name a new restaurant would have no way to the section where it is given.
        establishmentName={
          visible.some(({ id }) => id === "etablissement")
            ? establishmentName || tr("Nom de l'établissement")
            : undefined
        }
        badges={badges}
        onBack={() => go("/more")}
        hiddenOnNarrow={isOpen}
        onLogout={signOut}
      />
      {active && (
        <section
          aria-label={active.label}
          key={`${active.id} ${visit}`}
          className={cn("min-w-0 flex-1 overflow-y-auto", !isOpen && "max-lg:hidden")}
        >
          <div
            className={cn(
              "mx-auto flex flex-col gap-6 p-4 pb-10 md:p-6",
              !WIDE_SECTIONS.includes(active.id) && "max-w-3xl",
            )}
          >
            <div className="lg:hidden">
              <BackLink onClick={() => go("/settings", true)}>{tr("Réglages")}</BackLink>
            </div>
            <SectionHeader section={active} onOpenModule={(route) => go(route)} />
            <div className="flex gap-6 max-xl:flex-col">
              <div className="flex min-w-0 flex-1 flex-col gap-6">
                <OfferedSectionsContext value={new Set(visible.map(({ id }) => id))}>
                  <SettingsAsideContext value={aside}>
                    <LazyPage component={SECTION_SCREENS[active.id]} />
                  </SettingsAsideContext>
                </OfferedSectionsContext>
              </div>
              <div ref={setAside} className="shrink-0 empty:hidden xl:w-[316px]" />
            </div>
          </div>
        </section>
      )}
    </div>
  );
}
