import { getPresetRange, type PeriodPreset, shiftDateKey } from "@/core/time";

/** Business days, the first and the last, and what an answer calls them. */
export interface SaidPeriod {
  from: string;
  to: string;
  name: string;
  /** Nobody said when: it is about today. */
  isAssumed?: true;
}

/** With the question as it is without the words for them. */
export type FoundPeriod = SaidPeriod & { rest: string };

const MONTHS = [
  ["janvier", "january"],
  ["fevrier", "february"],
  ["mars", "in march"],
  ["avril", "april"],
  ["mai", "in may"],
  ["juin", "june"],
  ["juillet", "july"],
  ["aout", "august"],
  ["septembre", "september"],
  ["octobre", "october"],
  ["novembre", "november"],
  ["decembre", "december"],
];
const DAYS = ["dimanche", "lundi", "mardi", "mercredi", "jeudi", "vendredi", "samedi"];

const MONTH = MONTHS.flat().join("|");
const DAY = DAYS.join("|");

const asDate = (day: string) => new Date(`${day}T12:00:00Z`);
const inWords = (day: string, options: Intl.DateTimeFormatOptions) =>
  asDate(day).toLocaleDateString("fr-FR", { timeZone: "UTC", ...options });
const dayInWords = (day: string) => inWords(day, { day: "numeric", month: "long", year: "numeric" });
const key = (year: number, month: number, day: number) =>
  new Date(Date.UTC(year, month, day)).toISOString().slice(0, 10);

const earlier = (a: string, b: string) => (a < b ? a : b);

function wholeMonth(year: number, month: number, today: string): SaidPeriod {
  const from = key(year, month, 1);
  const name = `En ${inWords(from, { month: "long", year: "numeric" })}`;
  return { from, to: earlier(key(year, month + 1, 0), today), name };
}

const lastDays = (days: number, today: string): SaidPeriod => ({
  from: shiftDateKey(today, days - 1),
  to: today,
  name: `Sur les ${days} derniers jours`,
});

const oneDay = (day: string): SaidPeriod => ({ from: day, to: day, name: `Le ${dayInWords(day)}` });

const monthOf = (word: string) => MONTHS.findIndex((names) => names.includes(word));

/** The latest year in which this day or month has begun, unless somebody named one. */
function yearFor(said: string | undefined, month: number, day: number, today: string): number {
  const thisYear = Number(today.slice(0, 4));
  if (said) return Number(said);
  return key(thisYear, month, day) <= today ? thisYear : thisYear - 1;
}

type Read = (match: RegExpExecArray, today: string) => SaidPeriod;

const LAST = "(?:derniere?|passee?|precedente?)\\b";

/** What people say, the exact words before the vague ones. */
const SAID: ReadonlyArray<readonly [RegExp, Read]> = [
  [
    new RegExp(
      `\\b(?:du|entre le) (\\d{1,2})(?:er)?(?: (${MONTH}))? (?:au|et le) (\\d{1,2})(?:er)? (${MONTH})\\b(?: (20\\d\\d))?`,
    ),
    ([, first, firstName, last, lastName = "", year], today) => {
      const end = monthOf(lastName);
      const start = firstName ? monthOf(firstName) : end;
      const yearLater = end < start ? 1 : 0;
      const begun = year ? Number(year) - yearLater : yearFor(undefined, start, Number(first), today);
      const from = key(begun, start, Number(first));
      const to = key(begun + yearLater, end, Number(last));
      return { from, to: earlier(to, today), name: `Du ${dayInWords(from)} au ${dayInWords(to)}` };
    },
  ],
  [
    new RegExp(`\\b(\\d{1,2})(?:er)? (${MONTH})\\b(?: (20\\d\\d))?`),
    ([, day, name = "", year], today) => {
      const month = monthOf(name);
      return oneDay(key(yearFor(year, month, Number(day), today), month, Number(day)));
    },
  ],
  [
    new RegExp(`\\b(?:mois (?:de |d.))?(${MONTH})\\b(?: (20\\d\\d)| ${LAST})?`),
    ([, name = "", year], today) => {
      const month = monthOf(name);
      return wholeMonth(yearFor(year, month, 1, today), month, today);
    },
  ],
  [/\bavant[- ]hier\b/, (_match, today) => ({ ...oneDay(shiftDateKey(today, 2)), name: "Avant-hier" })],
  [
    new RegExp(`\\bsemaine ${LAST}|last week`),
    (_match, today) => {
      const to = shiftDateKey(today, asDate(today).getUTCDay() || 7);
      const from = shiftDateKey(to, 6);
      return { from, to, name: `La semaine dernière (du ${dayInWords(from)} au ${dayInWords(to)})` };
    },
  ],
  [
    new RegExp(`\\bmois ${LAST}|last month`),
    (_match, today) => {
      const end = shiftDateKey(`${today.slice(0, 8)}01`, 1);
      return wholeMonth(Number(end.slice(0, 4)), Number(end.slice(5, 7)) - 1, today);
    },
  ],
  [
    new RegExp(`\\b(?:an|annee) ${LAST}|last year|\\b(?:en |in |annee )?(20\\d\\d)\\b`),
    ([, said], today) => {
      const year = said ?? String(Number(today.slice(0, 4)) - 1);
      return { from: `${year}-01-01`, to: earlier(`${year}-12-31`, today), name: `En ${year}` };
    },
  ],
  [
    new RegExp(`\\b(${DAY})(?: ${LAST})?(?![a-z])`),
    ([, name = ""], today) =>
      oneDay(shiftDateKey(today, (asDate(today).getUTCDay() - DAYS.indexOf(name) + 7) % 7 || 7)),
  ],
  [
    /\b(\d{1,3}) (?:derniere?s )?(jour|semaine)s\b/,
    ([, count, unit], today) => lastDays(Math.max(1, Number(count)) * (unit === "jour" ? 1 : 7), today),
  ],
];

const PRESETS: ReadonlyArray<readonly [RegExp, PeriodPreset, string]> = [
  [/\bhier\b|yesterday/, "yesterday", "Hier"],
  [/\b(?:cette |la |de )?semaine\b|this week/, "week", "Sur les sept derniers jours"],
  [/\b(?:ce |du )?trimestre\b/, "quarter", "Sur les 90 derniers jours"],
  [/\b(?:cette |l.)?annee\b|this year/, "year", "Sur les douze derniers mois"],
  [/\b(?:ce |du )?mois\b|this month/, "month", "Sur les trente derniers jours"],
  [/aujourd.?hui|\b(?:ce|du) jour\b|\b(?:de )?la journee\b|\bce (?:midi|soir)\b|today/, "today", "Aujourd'hui"],
];

/** After what was understood, these say that something else was meant. */
const MORE_TIME = new RegExp(
  `\\b(?:${MONTH}|(?:${DAY})s?|hier|aujourd.?hui|demain|semaines?|week[- ]?ends?|mois|annees?|ans?|trimestres?|semestres?|jours?|journees?|matins?|matinees?|apres[- ]midi|nuits?|debut|fin|mi|depuis|avant|apres|jusqu.?au?x?|entre|partir|dernier[es]*|prochaine?s?|noel|\\d{1,2} ?h\\d*|heures?|\\d{1,2}/\\d{1,2}|20\\d\\d|yesterday|weeks?|months?|years?|days?|since)\\b`,
);

/** The days that a question is about; nothing where it names some that nobody here understands. */
export function periodSaid(
  words: string,
  now: Date,
  timeZone: string,
  dayStartMinutes: number,
): FoundPeriod | undefined {
  // A dish, not a time.
  const question = words.replaceAll(/\b(?:plats?|menus?|suggestions?) du jour\b/g, " ");
  const [today] = getPresetRange("today", now, timeZone, dayStartMinutes);

  const found = (said: string, period: SaidPeriod): FoundPeriod | undefined => {
    const rest = question.replace(said, " ");
    return MORE_TIME.test(rest) ? undefined : { ...period, rest };
  };

  for (const [pattern, read] of SAID) {
    const match = pattern.exec(question);
    if (match) return found(match[0], read(match, today));
  }

  for (const [pattern, preset, name] of PRESETS) {
    const match = pattern.exec(question);
    if (!match) continue;
    const [from, to] = getPresetRange(preset, now, timeZone, dayStartMinutes);
    return found(match[0], { from, to, name });
  }

  return found("", { from: today, to: today, name: "Aujourd'hui", isAssumed: true });
}
