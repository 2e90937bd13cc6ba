import { ShieldCheck } from "lucide-react";
import { useState } from "react";
import { getOwnerAccessState } from "@/core/access/ownerAccess";
import { tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import { SettingsRow, SettingsSection, SettingsToggleRow } from "@/ui/settings";
import { stillSaving, useUnsavedGuard } from "@/ui/unsaved";
import { type Message, MessageLine } from "./MessageLine";
import {
  decideOwnerAccessAction,
  needsPresentCode,
  type OwnerAccessForm,
  saveOwnerAccess,
} from "./ownerAccessSettings";

interface CodeFieldProps {
  label: string;
  placeholder: string;
  value: string;
  onChange: (code: string) => void;
  isNew?: boolean;
}

const CodeField = ({ label, placeholder, value, onChange, isNew = false }: CodeFieldProps) => (
  <input
    type="password"
    inputMode="numeric"
    autoComplete={isNew ? "new-password" : "off"}
    aria-label={label}
    placeholder={placeholder}
    value={value}
    onChange={(event) => onChange(event.target.value.replace(/\D/g, "").slice(0, 4))}
    className={cn(ds.input, "w-44 bg-background")}
  />
);

const formOf = (): OwnerAccessForm => ({ enabled: getOwnerAccessState().enabled, pin: "", pinConfirm: "" });

/** The owner's code in front of this till's protected pages. */
export function SecuritySettings() {
  const [stored, setStored] = useState(getOwnerAccessState);
  const [form, setForm] = useState(formOf);
  const [presentCode, setPresentCode] = useState("");
  const [isSaving, setSaving] = useState(false);
  const [message, setMessage] = useState<Message>();

  const edit = (patch: Partial<OwnerAccessForm>) => {
    setForm({ ...form, ...patch });
    setMessage(undefined);
  };

  const save = async (): Promise<boolean> => {
    if (isSaving) return false;
    setSaving(true);
    setMessage(undefined);

    try {
      const answer = await saveOwnerAccess(form, presentCode);
      setMessage(answer);

      if (answer.kind === "success") {
        setStored(getOwnerAccessState());
        setForm(formOf());
      }

      return answer.kind === "success";
    } catch {
      setMessage({ kind: "error", text: tr("Impossible d'enregistrer le code patron.") });
      return false;
    } finally {
      setPresentCode("");
      setSaving(false);
    }
  };

  // The switch looks on as soon as it is touched: the owner would go away from a till that is open to all.
  useUnsavedGuard(
    form.enabled !== stored.enabled || form.pin + form.pinConfirm !== "",
    isSaving ? stillSaving : save,
    () => setForm(formOf()),
  );

  const keep = tr("Laisser vide pour garder");
  const asksPresentCode =
    needsPresentCode(decideOwnerAccessAction(form, stored.hasPin), stored) ||
    (stored.enabled && form.pin + form.pinConfirm !== "");

  return (
    <SettingsSection title={tr("Sécurité")}>
      <SettingsToggleRow
        icon={<ShieldCheck aria-hidden size={20} className={cn(form.enabled && "text-success")} />}
        label={tr("Acces patron")}
        description={tr(
          "Protege les pages sensibles : parametres, menu, statistiques, stocks, avoirs et cloture de caisse.",
        )}
        checked={form.enabled}
        onChange={(enabled) => edit({ enabled })}
      />
      {form.enabled && (
        <SettingsRow label={tr("Code patron")}>
          <span className="flex flex-wrap justify-end gap-2">
            <CodeField
              isNew
              label={stored.hasPin ? tr("Nouveau code patron") : tr("Code patron")}
              placeholder={stored.hasPin ? keep : tr("4 chiffres")}
              value={form.pin}
              onChange={(pin) => edit({ pin })}
            />
            <CodeField
              isNew
              label={tr("Confirmation")}
              placeholder={stored.hasPin ? keep : tr("Repeter le code")}
              value={form.pinConfirm}
              onChange={(pinConfirm) => edit({ pinConfirm })}
            />
          </span>
        </SettingsRow>
      )}
      {asksPresentCode && (
        <SettingsRow
          label={tr("Code patron actuel")}
          description={tr("Demandé pour changer ou désactiver la protection.")}
        >
          <CodeField
            label={tr("Code patron actuel")}
            placeholder={tr("4 chiffres")}
            value={presentCode}
            onChange={setPresentCode}
          />
        </SettingsRow>
      )}
      <SettingsRow label={tr("Enregistrer les réglages d'accès")}>
        <POSButton size="sm" disabled={isSaving} onClick={() => void save()} className="px-4">
          {isSaving ? tr("Enregistrement...") : tr("Enregistrer acces patron")}
        </POSButton>
      </SettingsRow>
      {message && (
        <div className="px-4 py-3">
          <MessageLine message={message} />
        </div>
      )}
    </SettingsSection>
  );
}
