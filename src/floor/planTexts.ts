import { tr, trPlural } from "@/i18n";

const MINUTE_MS = 60_000;
export const OVERDUE_MS = 90 * MINUTE_MS;

/** 12min, 1h, 2h30. */
export function formatMinutes(minutes: number): string {
  if (minutes < 60) return `${minutes}min`;
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)}h${rest === 0 ? "" : rest}`;
}

const fullMinutes = (since: string | Date, now: Date) =>
  Math.max(0, Math.floor((now.getTime() - new Date(since).getTime()) / MINUTE_MS));

export function formatElapsed(since: string | Date, now: Date): string {
  const minutes = fullMinutes(since, now);
  return minutes < 1 ? tr("Maintenant") : formatMinutes(minutes);
}

/**
 * In four figures at most, for places where nothing longer fits: a table that nobody closed yesterday has stood for 15
 * hours.
 */
export function formatElapsedFigures(since: string | Date, now: Date): string {
  const minutes = fullMinutes(since, now);
  return formatMinutes(minutes < 600 ? minutes : minutes - (minutes % 60));
}

/** A table that has been open for an hour and a half is worth a look. */
export const isTableOverdue = (openedAt: string | Date, now: Date): boolean =>
  now.getTime() - new Date(openedAt).getTime() >= OVERDUE_MS;

export const reservationChipLabel = (time: string, partySize: number): string =>
  `${time} · ${tr("{{n}} pers.", { n: partySize })}`;

/** The whole minutes between two moments. */
export const durationMinutes = (from: string | Date, to: string | Date): number =>
  Math.max(0, Math.round((new Date(to).getTime() - new Date(from).getTime()) / MINUTE_MS));

export const coversWord = (count: number): string => tr("couvert{{p0}}", { p0: count > 1 ? "s" : "" });

export const editPlanLabel = (isEditing: boolean): string => tr(isEditing ? "Terminer" : "Editer le plan");

export const snapToggleLabel = (isOn: boolean): string => tr(isOn ? "Snap actif (20px)" : "Snap desactive");

export function roomSummaryText(occupied: number, bills: number, tables: number): string {
  return [
    tr(occupied > 1 ? "{{p0}} occupees" : "{{p0}} occupee", { p0: occupied }),
    ...(bills > 0 ? [tr(bills > 1 ? "{{p0}} additions demandées" : "{{p0}} addition demandée", { p0: bills })] : []),
    ...(tables > 0 ? [trPlural(tables, "{{n}} table", "{{n}} tables")] : []),
  ].join(" · ");
}

export function deleteRoomConfirmText(tables: number): string {
  if (tables === 0) return tr("Supprimer definitivement cette salle ? Cette action est irreversible.");

  return tr(
    tables === 1
      ? "Supprimer definitivement cette salle ? La 1 table qu'elle contient sera supprimee avec elle. Cette action est irreversible."
      : "Supprimer definitivement cette salle ? Les {{p0}} tables qu'elle contient seront supprimees avec elle. Cette action est irreversible.",
    { p0: tables },
  );
}
