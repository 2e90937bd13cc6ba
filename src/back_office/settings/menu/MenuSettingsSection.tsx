import { useState } from "react";
import { tr } from "@/i18n";
import { findVatCountry, VAT_COUNTRIES } from "@/pricing/vatCountries";
import {
  SegmentedChoiceRow,
  SettingsLoader,
  SettingsRow,
  SettingsSaveBar,
  SettingsSection,
  SettingsSubview,
} from "@/ui/settings";
import { CheckboxSettingRow } from "./CheckboxSettingRow";
import { CountryFlag } from "./CountryFlag";
import { type MenuSettingsDraft, useMenuSettings } from "./useMenuSettings";
import { vatRateChoices, VAT_RATE_OPTIONS } from "./vatRates";

type View = "main" | "country" | "vat";
interface ViewProps {
  menu: MenuSettingsDraft;
  values: NonNullable<MenuSettingsDraft["values"]>;
  onView: (view: View) => void;
}

const rateText = (rate: number) => `${String(rate).replace(".", ",")} %`;

function MainView({ menu, values, onView }: ViewProps) {
  const { code, name } = findVatCountry(values.country);
  const used = VAT_RATE_OPTIONS().filter(({ rate }) => values.vatRates.includes(rate));

  return (
    <>
      <SettingsSection
        title={tr("TVA")}
        footer={tr("Les taux cochés sont proposés dans la fiche produit, ligne par ligne.")}
      >
        <SettingsRow label={tr("Pays")} onClick={() => onView("country")}>
          <CountryFlag code={code} />
          {name}
        </SettingsRow>
        <SettingsRow label={tr("Taux utilisés")} onClick={() => onView("vat")}>
          {used.map(({ label }) => label).join(", ")}
        </SettingsRow>
      </SettingsSection>
      <SettingsSection
        title={tr("Ruptures")}
        footer={tr(
          "Évite d'oublier un article en rupture d'un jour sur l'autre. Un article suivi en quantité et arrivé à 0 reste en rupture jusqu'à une entrée de stock.",
        )}
      >
        <SegmentedChoiceRow
          label={tr("Remise en vente automatique")}
          description={tr("Les articles mis en rupture à la main reviennent en vente chaque matin.")}
          value={values.autoRestock ?? "OFF"}
          onChange={(autoRestock) => void menu.apply({ autoRestock })}
          options={[
            { value: "OFF", label: tr("Jamais") },
            { value: "DAILY", label: tr("Chaque jour") },
          ]}
        />
      </SettingsSection>
    </>
  );
}

function CountryView({ menu, values, onView }: ViewProps) {
  const current = findVatCountry(values.country);

  return (
    <SettingsSubview title={tr("Pays")} parent={tr("Menu")} onBack={() => onView("main")}>
      <SettingsSection
        footer={tr(
          "Le pays choisit les taux de TVA proposés et le libellé du numéro fiscal sur le ticket (TVA, TRN…). Un produit garde toujours son taux actuel.",
        )}
      >
        {VAT_COUNTRIES.map(({ code, name, rates, taxIdLabel }) => (
          <CheckboxSettingRow
            key={code}
            icon={<CountryFlag code={code} />}
            label={name}
            description={tr("Taux {{p0}} · ticket : {{p1}}", { p0: rates.map(rateText).join(", "), p1: taxIdLabel })}
            checked={code === current.code}
            onChange={() => {
              if (code === current.code) return;
              void menu.chooseCountry(code);
              onView("main");
            }}
          />
        ))}
      </SettingsSection>
    </SettingsSubview>
  );
}

function VatView({ menu, values, onView }: ViewProps) {
  return (
    <SettingsSubview title={tr("Taux utilisés")} parent={tr("Menu")} onBack={() => onView("main")}>
      <SettingsSection
        footer={tr("Les taux cochés sont proposés dans la fiche produit. Un produit garde toujours son taux actuel.")}
      >
        {vatRateChoices(values).map(({ rate, label, description }) => (
          <CheckboxSettingRow
            key={rate}
            label={label}
            description={description}
            checked={values.vatRates.includes(rate)}
            onChange={() => menu.toggleRate(rate)}
          />
        ))}
        <SegmentedChoiceRow
          label={tr("Taux d'un nouveau produit")}
          value={values.defaultVatRate}
          onChange={(defaultVatRate) => menu.edit({ defaultVatRate })}
          options={VAT_RATE_OPTIONS()
            .filter(({ rate }) => values.vatRates.includes(rate))
            .map(({ rate, label }) => ({ value: rate, label }))}
        />
      </SettingsSection>
    </SettingsSubview>
  );
}

const VIEWS = { main: MainView, country: CountryView, vat: VatView };

/** What a new dish starts with, and what comes back on sale by itself. */
export function MenuSettingsSection() {
  const menu = useMenuSettings();
  const [view, setView] = useState<View>("main");
  const ShownView = VIEWS[view];

  return (
    <SettingsLoader of={menu}>
      {(values) => (
        <>
          <ShownView menu={menu} values={values} onView={setView} />
          <SettingsSaveBar drafts={[menu]} />
        </>
      )}
    </SettingsLoader>
  );
}
