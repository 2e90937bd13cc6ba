import { expect, it } from "vitest";
import { CallError, networkError } from "@/core/http/call";
import { saveFailureText } from "./useGuardedSave";

const answered = (status: number, data: unknown) =>
  new CallError(`Request failed with status code ${status}`, "ERR_REFUSED", { status, data, headers: new Headers() });

it.each([
  ["the server's own words", answered(409, { message: "Ce nom existe déjà" }), "Ce nom existe déjà"],
  ["a refusal without words", answered(500, {}), "Erreur"],
  ["no answer", networkError(), "Serveur injoignable. Réessayez dans un instant."],
  ["a fault found here", new Error("Nom requis"), "Nom requis"],
])("tells why a save failed: %s", (_case, error, text) => {
  expect(saveFailureText(error)).toBe(text);
});
