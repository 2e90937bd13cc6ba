import { useEffect, useEffectEvent, useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import {
  fetchKioskConfig,
  isKioskDisplayDirty,
  type KioskConfig,
  kioskDisplayDraft,
  type KioskDisplayForm,
  kioskDisplayPayload,
  saveKioskConfig,
  validateKioskDisplayForm,
} from "./kioskDisplayForm";

/** Loads, edits and saves how the kiosks look. */
export function useKioskSettings() {
  const [config, setConfig] = useState<KioskConfig>();
  const [form, setForm] = useState<KioskDisplayForm>();
  const [loading, setLoading] = useState(true);
  const [failed, setFailed] = useState(false);
  const [saving, setSaving] = useState(false);

  const take = (loaded: KioskConfig) => {
    setConfig(loaded);
    setForm(kioskDisplayDraft(loaded));
  };

  const read = () =>
    fetchKioskConfig()
      .then(take, (error: unknown) => {
        setFailed(true);
        reportError("KioskSettings:load", error);
      })
      .finally(() => setLoading(false));
  const readFirst = useEffectEvent(read);
  useEffect(() => void readFirst(), []);

  return {
    form,
    loading,
    failed,
    saving,
    dirty: config !== undefined && form !== undefined && isKioskDisplayDirty(form, config),
    load: () => {
      setLoading(true);
      setFailed(false);
      void read();
    },
    patch: (fields: Partial<KioskDisplayForm>) => setForm((present) => present && { ...present, ...fields }),
    /** Fails when nothing was saved, so that whoever leaves the screen for it stays. */
    save: async () => {
      if (!config || !form) return;

      const fault = validateKioskDisplayForm(form);

      if (fault) {
        toast(fault, "error");
        throw new Error(fault);
      }

      setSaving(true);

      try {
        const saved = await saveKioskConfig(kioskDisplayPayload(config, form));
        setConfig(saved);
        // What was typed meanwhile is not saved yet.
        setForm((present) => (present === form ? kioskDisplayDraft(saved) : present));
        toast(tr("Réglages de la borne enregistrés"), "success");
      } catch (error) {
        toast(tr("Impossible d'enregistrer les réglages de la borne"), "error");
        reportError("KioskSettings:save", error);
        throw error;
      } finally {
        setSaving(false);
      }
    },
  };
}
