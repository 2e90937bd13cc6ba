import { useState } from "react";
import { useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { toast } from "@/core/notify/notifStore";
import { setStaffPinWithPassword, staffApiErrorText } from "@/core/staff/staffService";
import { tr } from "@/i18n";
import { StickySaveBar } from "@/ui/kit";
import { InputRow, SettingsSection } from "@/ui/settings";
import { PIN_LENGTH, readPin } from "../employees/pins";

/** An owner's own code. Nobody edits an owner as an employee, and somebody has to have the first code of the team. */
export function OwnPinTab({ memberId }: { memberId: string }) {
  const [password, setPassword] = useState("");
  const [pin, setPin] = useState("");
  const isDirty = password !== "" || pin !== "";
  const canSave = password !== "" && pin.length === PIN_LENGTH;

  const reset = () => {
    setPassword("");
    setPin("");
  };

  const { isSaving, save } = useGuardedSave({
    isDirty,
    canSave,
    write: async () => {
      await setStaffPinWithPassword(memberId, password, pin);
      reset();
      toast(tr("Nouveau code enregistré"), "success");
    },
    onFailed: (error) => toast(staffApiErrorText(error, tr("Code non enregistré")), "error"),
    discard: reset,
  });

  return (
    <div className="flex flex-col gap-6">
      <SettingsSection
        title={tr("Code PIN")}
        footer={
          pin === "" || pin.length === PIN_LENGTH ? (
            tr("Sert à se connecter sur la caisse et à attribuer les ventes.")
          ) : (
            <span className="text-error">{tr("Le code PIN fait 4 chiffres.")}</span>
          )
        }
      >
        <InputRow
          label={tr("Mot de passe de votre compte")}
          type="password"
          autoComplete="current-password"
          value={password}
          onChange={({ target }) => setPassword(target.value)}
        />
        <InputRow
          label={tr("Nouveau code PIN")}
          type="password"
          inputMode="numeric"
          autoComplete="new-password"
          placeholder="••••"
          value={pin}
          onChange={({ target }) => setPin(readPin(target.value))}
        />
      </SettingsSection>
      <StickySaveBar dirty={isDirty} saving={isSaving} canSave={canSave} onSave={() => void save()} onReset={reset} />
    </div>
  );
}
