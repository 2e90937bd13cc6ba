/*
 * Lets the currency and the time zone be changed from two selects that save without a save bar.
 * Both groups go through useAppliedChoice, which reads the present value from businessStore, sends
 * the choice to the server and writes accepted values back to that store through the draft. The
 * groups differ in their path, texts and options, and in the currency's guard for unsaved edits.
 */
import { useMemo, useState } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { getClient } from "@/core/http/client";
import { toast } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import { type Currency, currencySymbol, isSupportedCurrency, SUPPORTED_CURRENCIES, tr } from "@/i18n";
import { refusal, SelectSettingRow, SettingsSection, useDraftOf } from "@/ui/settings";
import { guardedNavigate } from "@/ui/unsaved";
import { timeZoneOffsetSuffix, timeZoneOptions } from "./timeZones";

interface MoneyAndTime {
  currency: Currency;
  timeZone: string;
}

/** Saved as soon as it is chosen; the whole till goes by what the server answers. */
function useAppliedChoice<Key extends keyof MoneyAndTime>(
  key: Key,
  path: string,
  texts: { saved: string; failed: string; context: string },
) {
  // Passed uncalled, so React runs it once on the first render and keeps the check it returns for
  // the life of the component.
  const [isHere] = useState(sameRestaurant);
  const value = useStore(businessStore, (state) => state[key]);
  const role = useStore(authStore, (state) => state.user?.role);
  const draft = useDraftOf<Pick<MoneyAndTime, Key>>(
    { [key]: value } as Pick<MoneyAndTime, Key>,
    {
      get: () => businessStore.getState(),
      // The store is written only while isHere() holds, so a late answer does not land in another
      // restaurant's configuration.
      change: (update) => {
        if (isHere()) businessStore.getState().applyConfig({ [key]: update(businessStore.getState())[key] });
      },
    },
    {
      // Sends the one key being changed and returns the server's version of it, not the value that
      // was chosen. The outer data is the response body, the inner one a field of that body.
      save: async (values) => {
        const { data } = await getClient().put<{ data: Pick<MoneyAndTime, Key> }>(path, { [key]: values[key] });
        toast(texts.saved, "success");
        return data.data;
      },
      onRefused: refusal(texts.context, texts.failed),
    },
  );
  const choose = (choice: MoneyAndTime[Key]) => void draft.apply({ [key]: choice } as Partial<Pick<MoneyAndTime, Key>>);

  // The draft's value wins over the store's while there is one. Without a signed-in user the role
  // is undefined, which disables the select as well.
  return {
    value: draft.values?.[key] ?? value,
    choose,
    disabled: draft.isSaving || (role !== "ADMIN" && role !== "MANAGER"),
  };
}

/**
 * The select hands back plain text, so isSupportedCurrency narrows it first; a code it does not
 * accept changes nothing.
 */
export function CurrencyGroup() {
  const { value, choose, disabled } = useAppliedChoice("currency", "/api/admin/settings/currency", {
    saved: tr("Devise enregistrée"),
    failed: tr("Impossible d'enregistrer la devise"),
    context: "CurrencyGroup:save",
  });

  return (
    <SettingsSection
      title={tr("Devise")}
      footer={tr(
        "Les montants, les tickets et les rapports s'affichent dans cette devise. Les prix du menu ne sont pas convertis.",
      )}
    >
      <SelectSettingRow
        label={tr("Devise de la caisse")}
        value={value}
        disabled={disabled}
        // The interface is built again in the new currency: what is being edited would be gone.
        onChange={({ target: { value: code } }) => isSupportedCurrency(code) && guardedNavigate(() => choose(code))}
        options={SUPPORTED_CURRENCIES.map((code) => ({ value: code, label: `${code} (${currencySymbol(code)})` }))}
      />
    </SettingsSection>
  );
}

export function TimeZoneGroup() {
  const { value, choose, disabled } = useAppliedChoice("timeZone", "/api/admin/settings/time-zone", {
    saved: tr("Fuseau horaire enregistré"),
    failed: tr("Impossible d'enregistrer le fuseau horaire"),
    context: "TimeZoneGroup:save",
  });
  // Labelling builds a date formatter for every zone, so the list is kept until the chosen zone
  // changes. "America/New_York" reads "America/New York (GMT-5)" in winter.
  const options = useMemo(
    () =>
      timeZoneOptions(value).map((zone) => ({
        value: zone,
        label: `${zone.replaceAll("_", " ")}${timeZoneOffsetSuffix(zone)}`,
      })),
    [value],
  );

  return (
    <SettingsSection
      title={tr("Fuseau horaire")}
      footer={tr("Les horaires des articles, des offres, des happy hours et des bornes suivent l'heure de ce fuseau.")}
    >
      <SelectSettingRow
        label={tr("Fuseau du restaurant")}
        value={value}
        disabled={disabled}
        onChange={({ target }) => choose(target.value)}
        options={options}
      />
    </SettingsSection>
  );
}
