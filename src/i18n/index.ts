export { CURRENCY_LOCALES, SUPPORTED_CURRENCIES, currencySymbol, getCurrency, isSupportedCurrency, setCurrency, type Currency } from "./currency";
export { LANGUAGES, getLanguage, i18n, type Language } from "./language";
export { formatMoney, type MoneyOptions } from "./money";
export { dateLocale, tr, trPlural, type TextParams } from "./tr";
