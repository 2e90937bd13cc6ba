import { AlertCircle, Loader2 } from "lucide-react";
import { type FormEvent, useState } from "react";
import { storage } from "@/core/lib/storage";
import { authStore } from "@/core/session/authStore";
import { validateApiUrlInput } from "@/core/session/serverUrl";
import { tr } from "@/i18n";
import { LazyDialog } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { lazyComponent } from "@/ui/page/lazyComponent";
import { usePageTitle } from "@/ui/page/usePageTitle";
import { FIELD } from "./fieldStyle";
import { PasswordField } from "./PasswordField";
import { ServerField } from "./ServerField";
import { LAST_EMAIL_KEY, loginInitialFocus, resolveLoginApiUrl } from "./signIn";
import { useSignIn } from "./useSignIn";

const passwordReset = lazyComponent(() => import("./PasswordResetDialog").then((module) => module.PasswordResetDialog));

/** Where a till is signed in to its restaurant, once. */
export function LoginPage() {
  usePageTitle(tr("Connexion"));
  const [email, setEmail] = useState(() => storage.get(LAST_EMAIL_KEY) ?? "");
  const [firstFocus] = useState(() => loginInitialFocus(email));
  const [password, setPassword] = useState("");
  const [isAdvancedOpen, setAdvancedOpen] = useState(false);
  const [server, setServer] = useState(() => authStore.getState().apiUrl);
  const [serverError, setServerError] = useState<string>();
  const [isResetOpen, setResetOpen] = useState(false);
  const { isSigningIn, error, clearError, signIn } = useSignIn();

  const submit = (event: FormEvent) => {
    event.preventDefault();
    clearError();
    const url = resolveLoginApiUrl(isAdvancedOpen, server, authStore.getState().apiUrl);
    const problem = isAdvancedOpen ? validateApiUrlInput(url) : undefined;
    setServerError(problem);
    if (!problem) void signIn(url, email, password);
  };

  return (
    <main className="flex min-h-dvh flex-col items-center bg-background bg-radial-[circle_at_50%_0%] from-action/12 to-transparent to-65% px-5 pt-8 pb-[calc(var(--covered-bottom)+2rem)] text-main">
      <div className="my-auto flex w-full max-w-md flex-col">
        <header className="mb-7 flex flex-col items-center gap-4">
          <span className="grid size-20 place-items-center rounded-xl border border-border bg-surface shadow-raised">
            <img src="./brand/varno/icon.svg" alt="VARNO" width={56} height={56} />
          </span>
          <h1 className="font-display text-3xl font-bold tracking-[0.12em] -me-[0.12em]">VARNO</h1>
        </header>

        <form
          onSubmit={submit}
          className="flex flex-col gap-5 sm:rounded-xl sm:border sm:border-border sm:bg-surface sm:p-8 sm:shadow-raised"
        >
          <div className="flex flex-col gap-2">
            <label htmlFor="login-email" className="text-sm font-medium">
              {tr("Email")}
            </label>
            <input
              id="login-email"
              type="email"
              required
              autoFocus={firstFocus === "login-email"}
              autoComplete="email"
              placeholder={tr("admin@restaurant.com")}
              value={email}
              onChange={(event) => setEmail(event.target.value)}
              className={FIELD}
            />
          </div>
          <div className="flex flex-col gap-2">
            <label htmlFor="login-password" className="text-sm font-medium">
              {tr("Mot de passe")}
            </label>
            <PasswordField
              id="login-password"
              value={password}
              onChange={setPassword}
              autoFocus={firstFocus === "login-password"}
            />
          </div>
          <ServerField
            isOpen={isAdvancedOpen}
            onToggle={() => setAdvancedOpen(!isAdvancedOpen)}
            value={server}
            onChange={(text) => {
              setServer(text);
              setServerError(undefined);
            }}
            onLeave={() => setServerError(validateApiUrlInput(server))}
            error={serverError}
          />
          {error && (
            <p role="alert" className="flex gap-3 rounded-md border border-error/30 bg-error/10 p-3 text-sm text-error">
              <AlertCircle aria-hidden size={20} className="shrink-0" />
              <span className="min-w-0 break-words">{error}</span>
            </p>
          )}
          <POSButton type="submit" variant="action" size="lg" disabled={isSigningIn} className="w-full">
            {isSigningIn && <Loader2 aria-hidden size={20} className="animate-spin" />}
            {isSigningIn ? tr("Connexion...") : tr("Se connecter")}
          </POSButton>
        </form>

        <button
          type="button"
          onClick={() => setResetOpen(true)}
          className={cn(
            "mt-4 min-h-11 self-center rounded-md px-3 text-sm font-medium text-action-text can-hover:underline",
            ds.focusRing,
          )}
        >
          {tr("Mot de passe oublie ?")}
        </button>
      </div>
      {isResetOpen && (
        <LazyDialog
          component={passwordReset}
          title={tr("Mot de passe oublie ?")}
          props={{ initialEmail: email }}
          onClose={() => setResetOpen(false)}
        />
      )}
    </main>
  );
}
