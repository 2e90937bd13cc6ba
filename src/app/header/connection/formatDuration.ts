import { tr } from "@/i18n";

/** An elapsed time, seconds last: "1j 1h 1m 1s". */
export function formatDuration(milliseconds: number): string {
  const seconds = Math.max(0, Math.trunc(milliseconds / 1000));
  const parts = [
    [Math.floor(seconds / 86_400), tr("j")],
    [Math.floor((seconds % 86_400) / 3600), "h"],
    [Math.floor((seconds % 3600) / 60), "m"],
    [seconds % 60, "s"],
  ] as const;
  const text = parts.filter(([value]) => value > 0).map(([value, unit]) => `${value}${unit}`);
  return text.join(" ") || "0s";
}
