import { failedAnswer } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { keptKey } from "@/core/lib/storage";
import { absoluteApiUrl, normalizeApiUrl } from "@/core/session/serverUrl";
import { tr } from "@/i18n";

/** The e-mail of the last successful sign-in: whoever comes back types only the password. */
export const LAST_EMAIL_KEY = keptKey("caisse_last_email");

export const resolveLoginApiUrl = (isAdvancedOpen: boolean, serverField: string, sessionUrl: string): string =>
  normalizeApiUrl(isAdvancedOpen ? serverField : sessionUrl);

export const validateLoginEmail = (text: string): string | undefined =>
  /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim()) ? undefined : tr("Email invalide");

export function loginErrorMessage(status: number | undefined, serverUrl: string): string {
  if (status === 401) return tr("Email ou mot de passe incorrect");
  if (status !== undefined) return tr("Connexion refusee par le serveur ({{p0}})", { p0: status });
  return tr("Serveur API inaccessible : {{p0}}", { p0: absoluteApiUrl(serverUrl) });
}

/**
 * What went wrong with a sign-in. Only the server knows why it refuses somebody with the right password, and how long
 * it holds back whoever tries too often.
 */
export function describeLoginFailure(error: unknown, serverUrl: string): string {
  const { status } = failedAnswer(error);
  const message = loginErrorMessage(status, serverUrl);
  if (status === 429) return tr(apiErrorMessage(error, message));

  const reason = status === 403 ? apiErrorMessage(error, "") : "";
  return reason ? `${message} : ${tr(reason)}` : message;
}

export const loginInitialFocus = (rememberedEmail: string): "login-email" | "login-password" =>
  rememberedEmail ? "login-password" : "login-email";
