import { useEffect, useId, useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { withStart } from "@/core/lib/edits";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds, Panel, POSButton } from "@/ui/kit";
import { useUnsavedGuard } from "@/ui/unsaved";
import {
  AUTO_PAUSE_THRESHOLDS,
  AUTO_RESUME_MINUTES,
  fetchKioskPilot,
  type KioskPilotSettings,
  saveKioskPilot,
} from "./kioskService";

interface ChoiceProps {
  label: string;
  none: string;
  options: ReadonlyArray<readonly [number, string]>;
  value: number | null;
  onChange: (value: number | null) => void;
}

function Choice({ label, none, options, value, onChange }: ChoiceProps) {
  const id = useId();

  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="text-sm font-semibold">
        {label}
      </label>
      <select
        id={id}
        value={value ?? ""}
        onChange={({ target }) => onChange(target.value === "" ? null : Number(target.value))}
        className={cn(ds.select, "w-full")}
      >
        <option value="">{none}</option>
        {options.map(([number, text]) => (
          <option key={number} value={number}>
            {text}
          </option>
        ))}
      </select>
    </div>
  );
}

/** What a paused kiosk says, and when kiosks pause and resume by themselves. */
export function KioskPauseSettings() {
  const id = useId();
  const [saved, setSaved] = useState<KioskPilotSettings>();
  const [edited, setEdited] = useState<KioskPilotSettings>();
  const [isSaving, setSaving] = useState(false);
  useEffect(() => {
    fetchKioskPilot().then(
      (settings) => {
        setSaved(settings);
        setEdited(settings);
      },
      (error: unknown) => reportError("kiosk-pilot-load", error),
    );
  }, []);
  const isDirty = JSON.stringify(edited) !== JSON.stringify(saved);

  const save = async () => {
    if (!saved || !edited) return;
    setSaving(true);

    try {
      const answer = await saveKioskPilot(
        withStart({ ...edited, pauseMessage: edited.pauseMessage?.trim() || null }, saved),
      );

      setSaved(answer);
      // What was typed meanwhile is not saved yet.
      setEdited((present) => (present === edited ? answer : present));
      toast(tr("Réglages de pause enregistrés"), "success");
    } catch (error) {
      reportError("kiosk-pilot-save", error);
      toast(tr("Enregistrement impossible"), "error");
      throw error;
    } finally {
      setSaving(false);
    }
  };

  useUnsavedGuard(isDirty, save);

  if (!saved || !edited) return null;

  return (
    <Panel as="section" aria-labelledby={id} className="flex flex-col gap-4">
      <h2 id={id} className={ds.text.sectionTitle}>
        {tr("Pendant une pause")}
      </h2>
      <label className="flex flex-col gap-1.5 text-sm font-semibold">
        {tr("Message affiché sur la borne")}
        <input
          maxLength={160}
          placeholder={tr("Borne momentanément indisponible. Merci de commander à la caisse.")}
          value={edited.pauseMessage ?? ""}
          onChange={({ target }) => setEdited({ ...edited, pauseMessage: target.value || null })}
          className={cn(ds.form.input, "font-normal")}
        />
      </label>
      <div className="grid gap-4 md:grid-cols-2">
        <Choice
          label={tr("Reprise automatique")}
          none={tr("Jamais")}
          options={AUTO_RESUME_MINUTES.map((minutes) => [minutes, `${tr("Après")} ${minutes} min`])}
          value={edited.autoResumeMinutes}
          onChange={(autoResumeMinutes) => setEdited({ ...edited, autoResumeMinutes })}
        />
        <Choice
          label={tr("Pause auto si trop de commandes")}
          none={tr("Désactivée")}
          options={AUTO_PAUSE_THRESHOLDS.map((orders) => [
            orders,
            `${tr("Au-delà de")} ${orders} ${tr("« À préparer »")}`,
          ])}
          value={edited.autoPauseThreshold}
          onChange={(autoPauseThreshold) => setEdited({ ...edited, autoPauseThreshold })}
        />
      </div>
      {edited.autoPauseThreshold !== null && edited.autoResumeMinutes === null && (
        <p className="text-sm text-warning">
          {tr(
            "Sans reprise automatique, les bornes restent en pause après le coup de feu, jusqu'à ce que quelqu'un les reprenne.",
          )}
        </p>
      )}
      <POSButton
        variant="action"
        disabled={!isDirty || isSaving}
        onClick={() => void save().catch(() => undefined)}
        className="self-end"
      >
        {tr("Enregistrer")}
      </POSButton>
    </Panel>
  );
}
