import { useId, useState } from "react";
import { useStore } from "zustand";
import { forgetOwnerPin } from "@/core/access/ownerAccess";
import { failedAnswer } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { isOwnerRole } from "@/core/permissions/catalogue";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

/** The owner signs in again with their password. Without this way a forgotten code would close the settings and the drawer's closing of this till for good. */
export function ForgottenOwnerCode({ onDone }: { onDone: () => void }) {
  const id = useId();
  const user = useStore(authStore, (state) => state.user);
  const [password, setPassword] = useState<string>();
  const [problem, setProblem] = useState("");
  const [isBusy, setBusy] = useState(false);
  if (!user || !isOwnerRole(user.role)) return null;
  if (password === undefined) {
    return (
      <button type="button" onClick={() => setPassword("")} className={cn(ds.button.base, ds.button.ghost, ds.focusRing, "mt-3 h-11 w-full text-sm")}>
        {tr("Code patron oublié ?")}
      </button>
    );
  }
  const submit = async () => {
    setBusy(true);
    setProblem("");
    try {
      const { apiUrl, setAuth } = authStore.getState();
      const session = await loginWithPassword(apiUrl, user.email, password);
      // Somebody else took the till over meanwhile.
      if (authStore.getState().user?.id !== user.id) return;
      setAuth(session.token, session.user, apiUrl);
      forgetOwnerPin();
      toast(tr("Protection patron desactivee."), "success");
      onDone();
    } catch (error) {
      setProblem(failedAnswer(error).status === 401 ? tr("Mot de passe incorrect") : apiErrorMessage(error, tr("Serveur injoignable. Réessayez dans un instant.")));
    } finally {
      setBusy(false);
    }
  };
  return (
    <form
      className="mt-4 flex flex-col gap-2 border-t border-border pt-4"
      onSubmit={(event) => {
        event.preventDefault();
        void submit();
      }}
    >
      <label htmlFor={id} className="text-sm">
        {tr("Mot de passe de {{p0}}, pour retirer le code de cette caisse :", { p0: user.email })}
      </label>
      <input id={id} type="password" autoComplete="current-password" value={password} onChange={({ target }) => setPassword(target.value)} className={ds.form.input} />
      {problem && (
        <p role="alert" className="text-sm font-medium text-error">
          {problem}
        </p>
      )}
      <button type="submit" disabled={isBusy || password === ""} className={cn(ds.button.base, ds.button.secondary, ds.focusRing, "h-12")}>
        {tr("Retirer le code")}
      </button>
    </form>
  );
}
