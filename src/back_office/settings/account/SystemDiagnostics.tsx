import { CircleCheck, CircleX, LoaderCircle, RefreshCw } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { cn, ds } from "@/ui/kit";
import { type DiagnosticCheck, runDiagnostics } from "./diagnostics";

function CheckIcon({ status, icon: Icon }: DiagnosticCheck) {
  if (status === "ok") return <CircleCheck role="img" aria-label={tr("En ordre")} size={20} className="text-success" />;
  if (status === "error") return <CircleX role="img" aria-label={tr("En panne")} size={20} className="text-error" />;
  return <Icon role="img" aria-label={tr("À vérifier")} size={20} className="text-warning" />;
}

/** The till's connections and services, checked now. */
export function SystemDiagnostics() {
  const apiUrl = useStore(authStore, (state) => state.apiUrl);
  const isSignedIn = useStore(authStore, (state) => state.token !== null);
  const printer = useStore(deviceSettingsStore, (state) => state.printerCaisse);
  const [turn, setTurn] = useState(0);
  const run = `${turn} ${apiUrl} ${isSignedIn} ${printer}`;
  const [result, setResult] = useState<{ run: string; checks: readonly DiagnosticCheck[]; isDone: boolean }>();

  useEffect(() => {
    let isCurrent = true;

    const check = async () => {
      let checks: DiagnosticCheck[] = [];

      for await (const next of runDiagnostics()) {
        if (!isCurrent) return;
        checks = [...checks, next];
        setResult({ run, checks, isDone: false });
      }

      if (isCurrent) setResult({ run, checks, isDone: true });
    };

    void check();

    return () => {
      isCurrent = false;
    };
  }, [run]);

  const checks = result?.checks ?? [];
  const isRunning = result?.run !== run || !result.isDone;
  const label = tr("Actualiser");

  return (
    <div>
      <header className="flex items-center justify-between gap-2 py-1 ps-4 pe-1">
        <h3 className={ds.text.sectionTitle}>{tr("Diagnostic systeme")}</h3>
        <button
          type="button"
          aria-label={label}
          title={label}
          disabled={isRunning}
          onClick={() => setTurn(turn + 1)}
          className={ds.iconButton}
        >
          <RefreshCw aria-hidden size={18} className={cn(isRunning && "animate-spin motion-reduce:animate-none")} />
        </button>
      </header>
      {checks.length === 0 && (
        <LoaderCircle role="status" aria-label={tr("Chargement")} className="mx-auto my-4 animate-spin text-muted" />
      )}
      <ul className="divide-y divide-border border-t border-border">
        {checks.map((check) => (
          <li key={check.label} className="flex items-start gap-3 px-4 py-2.5">
            <span className="mt-0.5 shrink-0">
              <CheckIcon {...check} />
            </span>
            <span className="min-w-0">
              <span className="block text-[15px] font-medium text-main">{check.label}</span>
              <span className="block text-[13px] wrap-anywhere text-muted">{check.detail}</span>
            </span>
          </li>
        ))}
      </ul>
    </div>
  );
}
