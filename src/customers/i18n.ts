import { createPackageTranslator } from "@/i18n/packageTranslator";

const translator = createPackageTranslator();

/** The texts of the customer screens: French until the application hands its translator in. */
export const customerTranslate = translator.tr;
export const customerPlural = translator.trPlural;
export const customerCurrencySymbol = translator.currencySymbol;
export const customerLocale = translator.dateLocale;
export const setCustomerTranslator = translator.setTranslator;
export const setCustomerCurrencyProvider = translator.setCurrencyProvider;
