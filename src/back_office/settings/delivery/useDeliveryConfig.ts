/*
 * Keeps the state of the delivery settings: the loaded configuration, the draft for the chosen
 * platform and the flags of running work. `save` sends the draft and puts the server's answer in
 * place of the loaded record, from which `stored` and the next comparison are then derived.
 * Regenerating the secret and sending a test order share one runner and one busy flag.
 */
import { useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { useLoaded } from "@/ui/page/useLoaded";
import { useServiceForm } from "@/ui/settings";
import { stillSaving, useUnsavedGuard } from "@/ui/unsaved";
import {
  connectionOf,
  type DeliveryConfigForm,
  type DeliveryPlatform,
  fetchDeliveryConfig,
  platformOf,
  regenerateDeliverySecret,
  saveDeliveryConfig,
  sendDeliveryTestOrder,
  toDeliveryForm,
  toDeliveryPayload,
} from "./deliveryConfig";

async function load() {
  try {
    // Wrapped: "no platform yet" is an answer too.
    return { config: await fetchDeliveryConfig() };
  } catch (error) {
    // Reported and then thrown again, so that `useLoaded` learns of the failure too.
    reportError("DeliverySection:load", error);
    throw error;
  }
}

/** The connection to a delivery platform as it is being set up. */
export function useDeliveryConfig() {
  const { value, error, reload, change } = useLoaded("delivery-platform", load);
  // Null both before loading and when no platform is set up; `value` tells the two apart.
  const config = value?.config ?? null;
  const {
    service: platform,
    form,
    isDirty,
    edit,
    choose,
    discard,
    settle,
  } = useServiceForm<DeliveryPlatform, DeliveryConfigForm>(platformOf(config), (name) => toDeliveryForm(config, name));
  const [isSaving, setSaving] = useState(false);
  const [isBusy, setBusy] = useState(false);
  const [revealedSecret, setRevealedSecret] = useState<string>();

  const save = async (): Promise<boolean> => {
    // Nothing is sent before the first load, as there would be no start to compare with, nor
    // during another save.
    if (!value || isSaving) return false;
    setSaving(true);

    try {
      const saved = await saveDeliveryConfig(toDeliveryPayload(platform, form, toDeliveryForm(config, platform)));
      // On success the answer replaces the record before the draft is settled. On failure neither
      // happens, and what was typed stays.
      change(() => ({ config: saved }));
      settle();
      toast(tr("Configuration livraison enregistrée"), "success");
      return true;
    } catch (failure) {
      toast(apiErrorMessage(failure, tr("Impossible d'enregistrer la configuration livraison")), "error");
      return false;
    } finally {
      setSaving(false);
    }
  };

  // During a save the guard gets `stillSaving`, since `save` would just return false.
  useUnsavedGuard(isDirty, isSaving ? stillSaving : save, discard);

  // Turns failures into a toast and doesn't throw, so callers needn't catch.
  const run = async (work: () => Promise<void>, done: string, failed: string) => {
    setBusy(true);

    try {
      await work();
      toast(done, "success");
    } catch (failure) {
      toast(apiErrorMessage(failure, failed), "error");
    } finally {
      setBusy(false);
    }
  };

  return {
    values: value,
    error,
    reload,
    config,
    platform,
    stored: connectionOf(config, platform),
    form,
    edit,
    choosePlatform: (next: DeliveryPlatform) => choose(next),
    isSaving,
    isBusy,
    revealedSecret,
    save,
    regenerateSecret: () =>
      run(
        async () => {
          const answer = await regenerateDeliverySecret();
          change(() => ({ config: answer.config }));
          // Held in this state alone, apart from the configuration: once the screen closes, it
          // can't be shown again.
          setRevealedSecret(answer.secret);
        },
        tr("Nouveau secret généré"),
        tr("Impossible de régénérer le secret"),
      ),
    sendTestOrder: () =>
      run(
        sendDeliveryTestOrder,
        tr("Commande de test livraison envoyée"),
        tr("Impossible d'envoyer la commande de test"),
      ),
  };
}

/**
 * Derived from the hook, so the panels' props follow whatever it returns.
 */
export type DeliverySettings = ReturnType<typeof useDeliveryConfig>;
