import { useState } from "react";
import { useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { withStart } from "@/core/lib/edits";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { StickySaveBar } from "@/ui/kit";
import { InputRow, SettingsRow, SettingsSection } from "@/ui/settings";
import { PIN_LENGTH, readPin } from "../employees/pins";
import { type Employee, updateEmployee } from "../teamService";

interface MemberSettingsTabProps {
  employee: Employee;
  roleLabel: string;
  onSaved: (employee: Employee) => void;
  onToggleActive: () => void;
  onDelete: () => void;
}

export function MemberSettingsTab({ employee, roleLabel, onSaved, onToggleActive, onDelete }: MemberSettingsTabProps) {
  const savedName = employee.name ?? "";
  // Nothing until it is edited: a colleague may have changed the name meanwhile.
  const [edited, setName] = useState<string>();
  const name = edited ?? savedName;
  const [pin, setPin] = useState("");
  const isPinValid = pin === "" || pin.length === PIN_LENGTH;
  const isDirty = name.trim() !== savedName || pin !== "";
  // With a PIN of three digits nothing is saved: nobody leaves as if it had been.
  const canSave = isDirty && isPinValid && name.trim() !== "";

  const reset = () => {
    setName(undefined);
    setPin("");
  };

  const { isSaving, save } = useGuardedSave({
    isDirty,
    canSave,
    write: async () => {
      const saved = await updateEmployee(employee.id, {
        ...withStart({ name: name.trim() }, { name: savedName }),
        ...(pin ? { pin } : {}),
      });

      reset();
      onSaved(saved);
      toast(tr("Employé mis à jour"), "success");
    },
    onFailed: (error) => toast(apiErrorMessage(error, tr("Enregistrement impossible")), "error"),
    discard: reset,
  });

  return (
    <div className="flex flex-col gap-6">
      <SettingsSection title={tr("Identité")}>
        <InputRow
          label={tr("Prénom")}
          placeholder={`${tr("Ex.")} Camille`}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
        <SettingsRow label={tr("Rôle")}>{roleLabel}</SettingsRow>
        <SettingsRow label={tr("Email du compte")}>{employee.email}</SettingsRow>
      </SettingsSection>
      <SettingsSection
        title={tr("Code PIN")}
        footer={
          isPinValid ? (
            tr("Sert à se connecter sur la caisse et à attribuer les ventes. Laisser vide pour garder le code actuel.")
          ) : (
            <span className="text-error">{tr("Le code PIN fait 4 chiffres.")}</span>
          )
        }
      >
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
      <SettingsSection
        title={tr("Compte")}
        footer={tr("Un compte désactivé ne peut plus se connecter ; son historique est conservé.")}
      >
        <SettingsRow
          label={employee.active ? tr("Désactiver le compte") : tr("Activer le compte")}
          onClick={onToggleActive}
        />
        <SettingsRow tone="danger" label={tr("Supprimer le compte")} onClick={onDelete} />
      </SettingsSection>
    </div>
  );
}
