import { useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { APP_ID } from "@/payments/terminal/sumupSwitch";
import {
  getTpeConfig,
  getTpeProviders,
  getTpeReaders,
  saveTpeConfig,
  type TpeProviderType,
  type TpeReader,
} from "@/payments/terminal/tpeConfig";
import { refreshTpeStatus, type TpeStatus } from "@/payments/terminal/tpeStatus";
import { useLoaded } from "@/ui/page/useLoaded";
import { useServiceForm } from "@/ui/settings";
import { stillSaving, useUnsavedGuard } from "@/ui/unsaved";
import { configOfProvider, type TerminalConfigForm, terminalChange, terminalForm } from "./terminalForm";
import { findTerminalMethod, isMethodOffered, type TerminalMethod } from "./terminalMethods";

interface TerminalState {
  status: TpeStatus | null;
  readers: TpeReader[];
}

/** A state that cannot be read is shown as one to look at, not as a failure of the screen. */
async function refreshTerminalStatus(): Promise<TerminalState> {
  const status = await refreshTpeStatus();
  return { status, readers: status && status.provider !== "manual" ? await getTpeReaders().catch(() => []) : [] };
}

async function loadTerminal() {
  try {
    const [offered, config] = await Promise.all([getTpeProviders(), getTpeConfig()]);
    return { offered, config, state: await refreshTerminalStatus() };
  } catch (error) {
    reportError("TPESection:load", error);
    toast(tr("Impossible de charger la configuration TPE"), "error");
    throw error;
  }
}

/** The restaurant's terminal as it is being set up. What is typed belongs to the method that it was typed for. */
export function useTpeConfig() {
  const { value, error, isLoading, reload, change } = useLoaded("tpe", loadTerminal);
  const [isSaving, setSaving] = useState(false);
  const [isTesting, setTesting] = useState(false);
  const config = value?.config ?? null;
  const fields = useServiceForm<TpeProviderType, TerminalConfigForm>(config?.provider ?? "manual", (provider) =>
    terminalForm(configOfProvider(config, provider), APP_ID),
  );
  const { service: provider, form, edits } = fields;
  const saved = configOfProvider(config, provider);

  const save = async (): Promise<boolean> => {
    if (!value || isSaving) return false;
    setSaving(true);

    try {
      const config = await saveTpeConfig(terminalChange(provider, form, edits, saved));
      const state = await refreshTerminalStatus();
      change((before) => ({ ...before, config, state }));
      fields.settle();
      toast(tr("Configuration du terminal enregistree"), "success");
      return true;
    } catch (error) {
      reportError("TPESection:save", error);
      toast(apiErrorMessage(error, tr("Impossible d'enregistrer la configuration du terminal")), "error");
      return false;
    } finally {
      setSaving(false);
    }
  };

  useUnsavedGuard(value !== undefined && fields.isDirty, isSaving ? stillSaving : save, fields.discard);

  const testConnection = async () => {
    setTesting(true);

    try {
      const state = await refreshTerminalStatus();
      change((before) => ({ ...before, state }));
      toast(tr("Etat du terminal actualise"), "success");
    } catch (error) {
      reportError("TPESection:testConnection", error);
      toast(tr("Impossible de tester la connexion au terminal"), "error");
    } finally {
      setTesting(false);
    }
  };

  return {
    values: value,
    error,
    isLoading,
    reload,
    provider,
    /** The readers belong to the terminal in use, not to one that is only being looked at. */
    readers: provider === config?.provider ? (value?.state.readers ?? []) : [],
    /** What the server has for the chosen provider. */
    saved,
    form,
    method: findTerminalMethod(provider, form.sumupMode),
    isOffered: (method: TerminalMethod) => value !== undefined && isMethodOffered(method, value.offered),
    isSaving,
    isTesting,
    edit: fields.edit,
    chooseMethod: ({ provider: next, sumupMode }: TerminalMethod) => fields.choose(next, sumupMode && { sumupMode }),
    save,
    testConnection,
  };
}

export type TpeSettings = ReturnType<typeof useTpeConfig>;
