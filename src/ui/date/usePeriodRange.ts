import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { type DayRange, getPresetRange, openingHoursFor, orderDateRange, type PeriodPreset } from "@/core/time";
import { currentTime } from "@/core/time/clock";

const REFRESH_MS = 60_000;

export interface Period {
  preset: PeriodPreset;
  range: DayRange;
  setRange: (range: DayRange) => void;
  from: string;
  to: string;
  applyPreset: (preset: PeriodPreset) => void;
  /** 0 for the start, 1 for the end. */
  setCustomDate: (end: 0 | 1, day: string) => void;
  setCustomRange: (from: string, to: string) => void;
  /** Empty until somebody sets a time: the figures are those of whole business days, sales after closing included. */
  fromTime: string;
  toTime: string;
  /** When the restaurant is open, where it says so: the hours that are proposed. */
  openingHours: { open: string; close: string } | undefined;
  setFromTime: (time: string) => void;
  setToTime: (time: string) => void;
  dayStartMinutes: number;
}

const keepUnlessChanged = (next: DayRange) => (current: DayRange) =>
  current[0] === next[0] && current[1] === next[1] ? current : next;

/** The period chosen on a screen. A preset follows the clock: a screen left open moves on to the new business day. */
export function usePeriodRange(initialPreset: PeriodPreset = "today"): Period {
  const timeZone = useStore(businessStore, (state) => state.timeZone);
  const dayStartMinutes = useStore(businessStore, (state) => state.dayStartMinutes);
  const openingHours = useStore(businessStore, (state) => state.openingHours);
  const [preset, setPreset] = useState(initialPreset);
  const [range, setRange] = useState(() => getPresetRange(initialPreset, currentTime(), timeZone, dayStartMinutes));
  const [fromTime, setFromTime] = useState("");
  const [toTime, setToTime] = useState("");

  useEffect(() => {
    if (preset === "custom") return;

    const refresh = () => setRange(keepUnlessChanged(getPresetRange(preset, currentTime(), timeZone, dayStartMinutes)));
    refresh();
    const timer = setInterval(refresh, REFRESH_MS);
    return () => clearInterval(timer);
  }, [preset, timeZone, dayStartMinutes]);

  const [from, to] = orderDateRange(...range);
  const open = openingHoursFor(openingHours, from)?.open;
  const close = openingHoursFor(openingHours, to)?.close;

  return {
    preset,
    range,
    setRange,
    from,
    to,
    applyPreset: (next) => {
      setPreset(next);
      setRange(getPresetRange(next, currentTime(), timeZone, dayStartMinutes));
      setFromTime("");
      setToTime("");
    },
    setCustomDate: (end, day) => {
      if (!day) return;
      setPreset("custom");
      setRange(end === 0 ? [day, to] : [from, day]);
    },
    setCustomRange: (first, last) => {
      if (!first || !last) return;
      setPreset("custom");
      setRange([first, last]);
    },
    fromTime,
    toTime,
    openingHours: open && close ? { open, close } : undefined,
    setFromTime,
    setToTime,
    dayStartMinutes,
  };
}
