export {
  CURRENCY_LOCALES,
  SUPPORTED_CURRENCIES,
  currencySymbol,
  getCurrency,
  isSupportedCurrency,
  setCurrency,
  type Currency,
} from "./currency";
export { formatDay, formatDayAndTime, formatTime } from "./dates";
export { LANGUAGES, getLanguage, i18n, inLanguage, type Language } from "./language";
export { formatAmount, formatMoney, type MoneyOptions, orUnknown, shortAmount } from "./money";
export { dateLocale, tr, trPlural, type TextParams } from "./tr";
