export {
  businessDateOf,
  businessDayBounds,
  dayKeyToUtc,
  formatLocalDate,
  instantOf,
  minutesToTime,
  shiftDateKey,
  timeToMinutes,
  utcToDayKey,
  wallClockOf,
} from "./businessDay";
export { getGrowthVsYesterday, getPaymentTotals, getPeakHour, sortHoursFromDayStart } from "./indicators";
export {
  type DayRange,
  getAnalysedWindow,
  getBusinessWindow,
  getPresetRange,
  isTodayOrLater,
  openingHoursFor,
  orderDateRange,
  type PeriodPreset,
} from "./periods";
