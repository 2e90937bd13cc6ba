import { twoDigits } from "@/core/lib/text";
import { tr } from "@/i18n";

/** How long ago it was, in words. */
export function relativeTimeLabel(at: string, now: number): string {
  if (!at) return "";

  const minutes = Math.max(0, Math.floor((now - Date.parse(at)) / 60_000));
  if (minutes < 1) return tr("à l'instant");
  if (minutes < 60) return tr("il y a {{p0}} min", { p0: minutes });

  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60];

  return rest === 0
    ? tr("il y a {{p0}} h", { p0: hours })
    : tr("il y a {{p0}} h {{p1}}", { p0: hours, p1: twoDigits(rest) });
}
