import { createPackageTranslator } from "@/i18n/packageTranslator";

const translator = createPackageTranslator();

/** The texts of the menu administration: French until the application hands its translator in. */
export const adminTr = translator.tr;
export const adminTrPlural = translator.trPlural;
export const adminCurrencySymbol = translator.currencySymbol;
export const adminDateLocale = translator.dateLocale;
export const setAdminTranslator = translator.setTranslator;
export const setAdminCurrencyProvider = translator.setCurrencyProvider;
