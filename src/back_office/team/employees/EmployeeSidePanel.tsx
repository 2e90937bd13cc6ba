import { useId, useState } from "react";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { ds, POSButton } from "@/ui/kit";
import { Field } from "../../shared/Field";
import { SidePanel } from "../../shared/SidePanel";
import { useGuardedSave } from "../../shared/useGuardedSave";
import { useSentOnce } from "../../shared/useSentOnce";
import { createEmployee, fetchEmployees } from "../teamService";
import { PinField } from "./PinField";

interface EmployeeSidePanelProps {
  onClose: () => void;
  onSaved: () => void;
}

/** A new cashier. The server gives the account its role. */
export function EmployeeSidePanel({ onClose, onSaved }: EmployeeSidePanelProps) {
  const id = useId();
  const [name, setName] = useState("");
  const [email, setEmail] = useState("");
  const [password, setPassword] = useState("");
  const [pin, setPin] = useState("");
  const createOnce = useSentOnce(createEmployee, {
    list: fetchEmployees,
    // One that was there before has another password.
    isIt: (entry, { email }) => entry.email === email,
  });
  const isReady = [name, email, password].every((text) => text.trim() !== "");
  const { isSaving, save } = useGuardedSave({
    isDirty: [name, email, password, pin].some((text) => text !== ""),
    write: async () => {
      await createOnce({ name: name.trim(), email: email.trim().toLowerCase(), password, ...(pin ? { pin } : {}) });
      toast(tr("Employé créé"), "success");
      onSaved();
    },
    onFailed: (error) => toast(apiErrorMessage(error, tr("Enregistrement impossible")), "error"),
  });

  return (
    <SidePanel
      title={tr("Nouveau caissier")}
      onClose={onClose}
      footer={
        <POSButton variant="action" disabled={!isReady || isSaving} onClick={() => void save()} className="w-full">
          {isSaving ? tr("Enregistrement…") : tr("Créer le caissier")}
        </POSButton>
      }
    >
      <div className="flex flex-col gap-4">
        <Field label={tr("Prénom")} htmlFor={`${id}-name`}>
          <input
            id={`${id}-name`}
            autoFocus
            value={name}
            placeholder={`${tr("Ex.")} Camille`}
            onChange={({ target }) => setName(target.value)}
            className={ds.form.surfaceInput}
          />
        </Field>
        <Field label={tr("Email")} htmlFor={`${id}-email`}>
          <input
            id={`${id}-email`}
            type="email"
            autoComplete="off"
            value={email}
            placeholder="camille@restaurant.fr"
            onChange={({ target }) => setEmail(target.value)}
            className={ds.form.surfaceInput}
          />
        </Field>
        <Field label={tr("Mot de passe")} htmlFor={`${id}-password`}>
          <input
            id={`${id}-password`}
            type="password"
            autoComplete="new-password"
            value={password}
            placeholder={tr("Min. 8 caractères")}
            onChange={({ target }) => setPassword(target.value)}
            className={ds.form.surfaceInput}
          />
        </Field>
        <PinField
          value={pin}
          onChange={setPin}
          label={tr("Code PIN")}
          hint={tr("Utilisé pour se connecter sur la caisse et pour attribuer les ventes (4 chiffres, facultatif).")}
        />
      </div>
    </SidePanel>
  );
}
