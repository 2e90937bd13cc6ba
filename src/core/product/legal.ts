import { MAKER_WEB_DOMAIN } from "@/core/session/serverUrl";
import { tr } from "@/i18n";

/** Who publishes this build of the application, and where its documents are. Set per build. */
const setting = (value: unknown, fallback: string): string =>
  typeof value === "string" && value !== "" ? value : fallback;

const site = MAKER_WEB_DOMAIN ? `https://${MAKER_WEB_DOMAIN}` : "https://varno.example";

export const PUBLISHER = {
  name: setting(import.meta.env.VITE_PUBLISHER_NAME, "VARNO"),
  supportEmail: setting(import.meta.env.VITE_SUPPORT_EMAIL, "support@varno.example"),
  privacyEmail: setting(import.meta.env.VITE_PRIVACY_EMAIL, "confidentialite@varno.example"),
  privacyUrl: setting(import.meta.env.VITE_PRIVACY_URL, "./confidentialite.html"),
  termsUrl: setting(import.meta.env.VITE_TERMS_URL, `${site}/cgv`),
  helpUrl: setting(import.meta.env.VITE_HELP_URL, `${site}/aide`),
} as const;

export interface LegalLink {
  url: string;
  label: string;
  icon: "shield" | "fileText" | "helpCircle" | "mail";
}

/** Read when shown, so that the labels follow the language. */
export const getLegalLinks = (): LegalLink[] => [
  { url: PUBLISHER.privacyUrl, label: tr("Politique de confidentialite"), icon: "shield" },
  { url: PUBLISHER.termsUrl, label: tr("Conditions Generales de Vente"), icon: "fileText" },
  { url: PUBLISHER.helpUrl, label: tr("Centre d'aide"), icon: "helpCircle" },
  { url: `mailto:${PUBLISHER.supportEmail}`, label: PUBLISHER.supportEmail, icon: "mail" },
];

export const versionOrDefault = (version?: string | null): string => version || "1.0.0";

export const currentYear = (date: Date = new Date()): number => date.getFullYear();
