import { HEALTH_PATH } from "@/core/http/client";
import { asRecord } from "@/core/lib/json";
import { tr } from "@/i18n";
import { plainClient } from "./accountService";
import { authStore } from "./authStore";
import { absoluteApiUrl, normalizeApiUrl, validateApiUrlInput } from "./serverUrl";

const TIMEOUT_MS = 5000;

/** Whether a back end answers there. It is told nothing of the session. */
async function answersAsServer(url: string): Promise<boolean> {
  try {
    const { data } = await plainClient().get<unknown>(url + HEALTH_PATH, { timeout: TIMEOUT_MS });
    return typeof asRecord(data).status === "string";
  } catch {
    return false;
  }
}

/**
 * Moves the till to another server, once that one has answered. The session ends first: its token belongs to the
 * server that gave it, and no other may ever see it. Gives back what is wrong with the address, if anything is.
 */
export async function changeServer(typed: string): Promise<string | undefined> {
  const problem = validateApiUrlInput(typed);
  if (problem) return problem;

  const url = normalizeApiUrl(typed);
  if (!(await answersAsServer(url))) return tr("Aucun serveur VARNO ne répond à cette adresse.");

  const session = authStore.getState();
  if (absoluteApiUrl(url) !== absoluteApiUrl(session.apiUrl)) session.logout();
  session.setApiUrl(url);
  return undefined;
}
