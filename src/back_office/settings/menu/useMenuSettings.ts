import { useRef } from "react";
import { fetchMenuSettings, type MenuSettings, saveMenuSettings } from "@/back_office/shared/catalogue/menuSettings";
import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { withStart } from "@/core/lib/edits";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { changedFields, refusal, useSettingsDraft } from "@/ui/settings";
import { applyVatCountry, isSameRates, toggleVatRate } from "./vatRates";

/** The menu's defaults. Country and daily return to sale apply at once; the rates wait for the save bar. */
export function useMenuSettings() {
  const savedRates = useRef<number[]>([]);
  /** Country and return to sale are saved with one tap. */
  const isOneTap = useRef(false);

  const received = (settings: MenuSettings): MenuSettings => {
    savedRates.current = settings.vatRates;
    return settings;
  };

  const draft = useSettingsDraft<MenuSettings>("menu-settings", {
    load: async () => {
      try {
        return received(await fetchMenuSettings());
      } catch (error) {
        reportError("menuSettings:load", error);
        throw error;
      }
    },
    save: async (wanted, before) => {
      const changes = changedFields(before, wanted);
      isOneTap.current = "country" in changes || "autoRestock" in changes;
      const settings = received(await saveMenuSettings(withStart(wanted, before)));
      if (!isOneTap.current) toast(tr("Réglages du menu enregistrés"), "success");
      return settings;
    },
    onRefused: (error) =>
      isOneTap.current
        ? refusal("menuSettings:apply", tr("Impossible d’enregistrer ce réglage"))(error)
        : refusal("menuSettings:save", tr("Impossible d’enregistrer les réglages du menu"))(error),
  });
  const { values, isDirty, edit, apply } = draft;

  return {
    ...draft,
    toggleRate: (rate: number) => {
      if (!values) return;
      const next = toggleVatRate(values, rate);
      // Ticked off and on again, a rate stands last: that changes nothing.
      edit({ ...next, vatRates: isSameRates(next.vatRates, savedRates.current) ? savedRates.current : next.vatRates });
    },
    chooseCountry: async (code: string) => {
      if (!values || code === values.country) return;
      const { vatRates, defaultVatRate } = values;
      if (!(await apply(applyVatCountry(code))) && isDirty) edit({ vatRates, defaultVatRate });
      // Receipts name the tax number as the country does.
      await businessStore.getState().loadConfig();
    },
  };
}

export type MenuSettingsDraft = ReturnType<typeof useMenuSettings>;
