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
export { type DailyComparison, getGrowthVsYesterday, getPaymentTotals, getPeakHour, type HourlyRow, sortHoursFromDayStart } from "./indicators";
export {
  type BusinessWindow,
  type DayRange,
  getAnalysedWindow,
  getBusinessWindow,
  getPresetRange,
  isTodayOrLater,
  openingHoursFor,
  orderDateRange,
  type PeriodPreset,
} from "./periods";
