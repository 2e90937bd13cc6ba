import { AxiosError } from "axios";
import { expect, it } from "vitest";
import { saveFailureText } from "./useGuardedSave";

const answered = (status: number, data: unknown) =>
  Object.assign(new AxiosError(`Request failed with status code ${status}`), {
    response: { status, data, headers: {} },
  });

it.each([
  ["the server's own words", answered(409, { message: "Ce nom existe déjà" }), "Ce nom existe déjà"],
  ["a refusal without words", answered(500, {}), "Erreur"],
  ["no answer", new AxiosError("Network Error", "ERR_NETWORK"), "Serveur injoignable. Réessayez dans un instant."],
  ["a fault found here", new Error("Nom requis"), "Nom requis"],
])("tells why a save failed: %s", (_case, error, text) => {
  expect(saveFailureText(error)).toBe(text);
});
