import { CloudOff, Database, KeyRound, type LucideIcon, MonitorSmartphone, Printer, Server } from "lucide-react";
import { getClient } from "@/core/http/client";
import { dbStatusLabel, fetchHealth, isDbConnected } from "@/core/http/health";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { getPlatform, supportsDirectPrinting } from "@/core/platform/platform";
import { authStore } from "@/core/session/authStore";
import { absoluteApiUrl } from "@/core/session/serverUrl";
import { tr } from "@/i18n";
import { detectPrinters } from "@/printing/service/devicePrinters";
import { getPrinterSettings } from "@/settings/printers/printerRoles";

/** One thing that the till needs, and how it is. */
export interface DiagnosticCheck {
  label: string;
  status: "ok" | "warning" | "error";
  detail: string;
  icon: LucideIcon;
}

const TIMEOUT_MS = 5000;

function platformCheck(): DiagnosticCheck {
  const agent = globalThis.navigator?.userAgent ?? "";
  const device = ["iPad", "Android"].find((name) => agent.includes(name)) ?? "Desktop";
  return { label: tr("Plateforme"), status: "ok", detail: `${getPlatform()} — ${device}`, icon: MonitorSmartphone };
}

async function serverChecks(): Promise<DiagnosticCheck[]> {
  const url = absoluteApiUrl(authStore.getState().apiUrl);
  const server = { label: tr("Serveur API"), icon: Server };
  const database = { label: tr("Base de donnees"), icon: Database };

  try {
    const health = await fetchHealth(AbortSignal.timeout(TIMEOUT_MS));

    return [
      {
        ...server,
        status: health.status === "ok" ? "ok" : "warning",
        detail: `${url} — ${health.status ?? tr("reponse incomplete")}`,
      },
      { ...database, status: isDbConnected(health) ? "ok" : "error", detail: dbStatusLabel(health) },
    ];
  } catch {
    return [
      {
        ...server,
        status: "error",
        detail: tr("{{p0}} — injoignable. Verifiez que le backend est lance.", { p0: url }),
      },
      { ...database, status: "error", detail: tr("Impossible de verifier (API injoignable)") },
    ];
  }
}

async function sessionCheck(): Promise<DiagnosticCheck> {
  const check = { label: tr("Authentification"), icon: KeyRound };
  if (!authStore.getState().token)
    return { ...check, status: "warning", detail: tr("Non connecte — allez sur la page de login") };

  try {
    await getClient().get("/api/auth/me", { signal: AbortSignal.timeout(TIMEOUT_MS) });
    return { ...check, status: "ok", detail: tr("Token valide") };
  } catch {
    return { ...check, status: "warning", detail: tr("Impossible de verifier le token") };
  }
}

async function printerCheck(): Promise<DiagnosticCheck> {
  const check = { label: tr("Imprimante"), icon: Printer };
  if (!supportsDirectPrinting())
    return {
      ...check,
      status: "ok",
      detail: tr("Mode web/tablette — impression via le navigateur (AirPrint / Google Cloud Print)"),
    };

  try {
    const count = (await detectPrinters({ networkScan: "quick" })).length;
    const { printerCaisse } = getPrinterSettings();
    if (count === 0)
      return {
        ...check,
        status: "warning",
        detail: tr("Aucune imprimante detectee — impression navigateur disponible"),
      };

    return printerCaisse
      ? {
          ...check,
          status: "ok",
          detail: tr("{{p0}} detectee(s) — {{p1}} selectionnee", { p0: count, p1: printerCaisse }),
        }
      : {
          ...check,
          status: "warning",
          detail: tr("{{p0}} detectee(s) — aucune selectionnee (allez en Parametres)", { p0: count }),
        };
  } catch {
    return {
      ...check,
      status: "warning",
      detail: tr("Detection impossible — verifiez les permissions ou ajoutez manuellement"),
    };
  }
}

/** Only a browser keeps the application's files itself. */
async function offlineCheck(): Promise<DiagnosticCheck[]> {
  const workers = globalThis.navigator?.serviceWorker;
  if (getDesktopShell() || !workers) return [];

  const registration = await workers.getRegistration().catch(() => undefined);
  const found = registration
    ? ({ status: "ok", detail: tr("Service worker actif") } as const)
    : ({ status: "warning", detail: tr("Non installe — rechargez la page") } as const);

  return [{ label: tr("Mode hors-ligne (PWA)"), icon: CloudOff, ...found }];
}

/** One after the other, so that each line is there as soon as it is known. */
export async function* runDiagnostics(): AsyncGenerator<DiagnosticCheck> {
  yield platformCheck();
  yield* await serverChecks();
  yield await sessionCheck();
  yield await printerCheck();
  yield* await offlineCheck();
}
