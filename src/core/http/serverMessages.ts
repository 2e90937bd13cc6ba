import { asList, isRecord } from "@/core/lib/json";
import { tr } from "@/i18n";
import { failedAnswer } from "./failures";

const isBlank = (text: string) => text.trim() === "";

/** Codes are in capitals and stay as they are; sentences have a small letter somewhere. */
const translated = <T>(value: T): T | string =>
  typeof value === "string" && /[a-zà-ÿ]/.test(value) ? tr(value) : value;

/** Puts the French sentences of a server answer into the interface language, in place. */
export function translateServerMessages(body: unknown): void {
  if (!isRecord(body)) return;

  for (const field of ["message", "error"]) {
    if (typeof body[field] === "string") body[field] = translated(body[field]);
  }

  if (Array.isArray(body.errors)) body.errors = body.errors.map(translated);
}

/** What to tell the person about a failed call: the server's own words with up to three details, else the fallback. */
export function apiErrorMessage(error: unknown, fallback: string): string {
  const { body } = failedAnswer(error);
  const main = typeof body.message === "string" && !isBlank(body.message) ? body.message : fallback;
  const details = asList(body.errors).filter(
    (detail): detail is string => typeof detail === "string" && !isBlank(detail),
  );

  return details.length > 0 ? `${main} (${details.slice(0, 3).join(", ")})` : main;
}
