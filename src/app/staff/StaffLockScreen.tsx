import { ArrowLeft, Mail, WifiOff } from "lucide-react";
import { type FormEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { probeServerReachable } from "@/core/connection/connectionStore";
import { toast } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { membersWithPinHere } from "@/core/staff/offlinePin";
import { staffLockStore } from "@/core/staff/staffLockStore";
import type { StaffMember } from "@/core/staff/staffService";
import { tr, trPlural } from "@/i18n";
import { CartStore } from "@/register/cart/CartStore";
import { parkedSalesStore } from "@/register/editing/parkedSales";
import { useConfirm } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { usePageTitle } from "@/ui/page/usePageTitle";
import { guardedNavigate, useUnsavedGuard } from "@/ui/unsaved";
import { approvalStep, approversFor, type LockView } from "./lockViews";
import { PinPad } from "./PinPad";
import { continueOffline, saveNewPin, signInWithPin } from "./pinSignIn";
import { StaffGrid } from "./StaffGrid";
import { useStaffList } from "./useStaffList";

const LINK = cn("min-h-11 rounded-md px-4 text-base font-medium text-action-text can-hover:underline", ds.focusRing);

/** On a phone held sideways there is no height for a keypad under the name: `hasPad` puts it beside. */
function Step({
  title,
  subtitle,
  hasPad = false,
  children,
}: {
  title: string;
  subtitle: string;
  hasPad?: boolean;
  children: ReactNode;
}) {
  const step = useRef<HTMLDivElement>(null);
  const heading = useRef<HTMLHeadingElement>(null);
  // What was pressed to come here is gone, and the focus with it. A keypad or a field has taken it already.
  useEffect(() => {
    if (!step.current?.contains(document.activeElement)) heading.current?.focus();
  }, []);

  return (
    <div
      ref={step}
      className={cn(
        "flex w-full flex-col items-center",
        hasPad &&
          "sideways:grid sideways:max-w-3xl sideways:grid-cols-2 sideways:gap-x-8 sideways:justify-items-center",
      )}
    >
      <header className="mb-[clamp(8px,3dvh,32px)] text-center">
        <h1
          ref={heading}
          tabIndex={-1}
          dir="auto"
          className="font-display text-3xl font-bold text-main outline-none [overflow-wrap:anywhere]"
        >
          {title}
        </h1>
        <p dir="auto" className="mt-1 text-base text-muted">
          {subtitle}
        </p>
      </header>
      {children}
    </div>
  );
}

/** Who can open this till without the server, for when it cannot name the team. */
function useKnownMembers(): StaffMember[] {
  const signedIn = useStore(authStore, (state) => state.user);

  return membersWithPinHere(signedIn).map(({ id, name, email, role }) => ({
    id,
    name: name || email,
    role,
    pinSet: true,
    canResetPins: false,
  }));
}

function offlineNotice(known: readonly StaffMember[], isSessionOver: boolean): string {
  const [first, ...others] = known;
  if (isSessionOver) return tr("Session terminée : terminez la vente en cours, puis connectez-vous avec un e-mail.");
  if (!first) return tr("Serveur injoignable : la caisse s’ouvrira à son retour.");

  return others.length > 0
    ? tr("Serveur injoignable : ceux qui ont déjà tapé leur code ici peuvent continuer.")
    : tr("Serveur injoignable : {{p0}} peut continuer avec son code.", { p0: first.name });
}

/** How many dishes were rung up and not paid: a logout empties the register. */
const unpaidHere = (): number =>
  [CartStore.getState(), ...parkedSalesStore.getState().sales.map(({ sale }) => sale)]
    .flatMap(({ items }) => items)
    .reduce((sum, { quantity }) => sum + quantity, 0);

/**
 * What somebody was typing here when the till was locked in another window is theirs: whoever else comes in is asked
 * first, and they are told.
 */
function useEditsUnderLock(): void {
  const hasEdits = useStore(staffLockStore, (state) => state.hasEdits);
  const name = useStore(authStore, ({ user }) => user?.name || user?.email);

  const drop = () => {
    staffLockStore.setState({ hasEdits: false });
    const link = window.location.hash.slice(1);
    const message = tr("{{p0}} : modifications abandonnées sans être enregistrées", { p0: name });
    toast(message, "warning", { about: `dropped-edits:${link}`, link });
  };

  useUnsavedGuard(
    hasEdits,
    null,
    drop,
    tr("{{p0}} a des modifications non enregistrées dans cette fenêtre, et les retrouve avec son code.", { p0: name }),
  );
}

/** Asks who is at the till. Touched dozens of times a day: a name, four digits, done. */
export function StaffLockScreen() {
  usePageTitle(tr("Qui est à la caisse ?"));
  const { staff, isOffline, isSessionOver = false } = useStaffList();
  const signedInId = useStore(authStore, (state) => state.user?.id);
  const known = useKnownMembers();
  const [view, setView] = useState<LockView>({ name: "pick" });
  const restaurantName = useStore(authStore, (state) => state.restaurantInfo?.name);
  const { confirm, dialog } = useConfirm();
  useEditsUnderLock();

  const team = staff ?? (isOffline ? known : null);
  const [wasOffline, setWasOffline] = useState(false);

  if (isOffline !== wasOffline) {
    setWasOffline(isOffline);
    // Alone on the list there is nobody to choose from: straight to the digits.
    const [only, ...others] = known;
    if (isOffline && !staff && only && others.length === 0) setView({ name: "pin", member: only });
  }

  // It lies where the header has "Changer de compte": a second touch must not end everybody's session.
  const leave = async () => {
    const unpaid = unpaidHere();
    const lost =
      unpaid > 0 && trPlural(unpaid, "{{n}} article non payé sera perdu.", "{{n}} articles non payés seront perdus.");
    const after =
      isOffline && !isSessionOver
        ? tr("Le serveur est injoignable : vous ne pourrez vous reconnecter qu’à son retour.")
        : tr("Il faudra un e-mail et son mot de passe pour vendre à nouveau.");

    const isSure = await confirm(tr("Se déconnecter ?"), [lost, after].filter(Boolean).join(" "), "warning", {
      confirm: tr("Se déconnecter"),
    });

    if (!isSure) return;

    guardedNavigate(() => {
      staffLockStore.getState().unlock();
      authStore.getState().logout();
    });
  };

  return (
    <main className="flex h-dvh flex-col overflow-y-auto bg-background pb-(--covered-bottom) text-main">
      <div className="flex shrink-0 items-center justify-between gap-3 p-4">
        {view.name === "pick" ? (
          <p className="line-clamp-2 min-w-0 px-2 font-display text-base font-bold leading-tight sm:text-lg">
            {restaurantName || "VARNO"}
          </p>
        ) : (
          <POSButton data-back variant="ghost" onClick={() => setView({ name: "pick" })} className="px-3">
            <ArrowLeft aria-hidden size={20} className="rtl:-scale-x-100" />
            {tr("Équipe")}
          </POSButton>
        )}
        <POSButton variant="ghost" onClick={() => void leave()} className="shrink-0 whitespace-nowrap px-3 text-sm">
          <Mail aria-hidden size={18} />
          {tr("Se connecter avec un e-mail")}
        </POSButton>
      </div>
      <div className="mx-auto flex w-full max-w-5xl flex-1 flex-col items-center justify-center px-4 pb-6">
        {isOffline && (
          <p
            role="status"
            className="mb-4 flex items-center gap-2 rounded-md bg-warning/10 px-4 py-2.5 text-sm font-medium text-warning"
          >
            <WifiOff aria-hidden size={18} className="shrink-0" />
            {offlineNotice(known, isSessionOver)}
          </p>
        )}
        {team ? (
          <LockStep
            // Without it, a button of the next step would be that of the last one, its focus included.
            key={view.name}
            view={view}
            team={team}
            isOffline={isOffline}
            known={known}
            signedInId={signedInId}
            setView={setView}
          />
        ) : (
          <TeamPlaceholder />
        )}
      </div>
      {dialog}
    </main>
  );
}

const TeamPlaceholder = () => (
  <Step title={tr("Qui est à la caisse ?")} subtitle={tr("Touchez votre nom puis tapez votre code PIN.")}>
    <div aria-hidden className="h-44 w-full animate-pulse rounded-lg bg-surface-2" />
  </Step>
);

interface LockStepProps {
  view: LockView;
  team: readonly StaffMember[];
  isOffline: boolean;
  known: readonly StaffMember[];
  signedInId: string | undefined;
  setView: (view: LockView) => void;
}

function LockStep({ view, team, isOffline, known, signedInId, setView }: LockStepProps) {
  if (view.name === "pick") {
    const pick = (member: StaffMember) => {
      // A line that has died says nothing by itself: the till finds out while the digits are typed.
      void probeServerReachable();
      const go = () => setView({ name: member.pinSet ? "pin" : "approver", member });
      if (member.id === signedInId) go();
      else guardedNavigate(go);
    };

    const isUnavailable = (member: StaffMember) => isOffline && !known.some(({ id }) => id === member.id);

    return (
      <Step title={tr("Qui est à la caisse ?")} subtitle={tr("Touchez votre nom puis tapez votre code PIN.")}>
        <StaffGrid staff={team} currentUserId={signedInId} onPick={pick} isUnavailable={isUnavailable} />
      </Step>
    );
  }

  const { member } = view;

  switch (view.name) {
    case "pin":
      return (
        <Step title={member.name} subtitle={tr("Tapez votre code PIN")} hasPad>
          <PinPad
            key={`pin ${member.id}`}
            onSubmit={(pin) => (isOffline ? continueOffline(member, pin) : signInWithPin(member, pin))}
          />
          <button
            type="button"
            disabled={isOffline}
            onClick={() => setView({ name: "approver", member })}
            className={cn(LINK, "mt-2 disabled:invisible")}
          >
            {tr("Code oublié ?")}
          </button>
        </Step>
      );

    case "approver": {
      const approvers = approversFor(member, team);

      return (
        <Step
          title={member.pinSet ? tr("Code oublié") : tr("Créer mon code")}
          subtitle={tr("Un manager ou le patron valide avec son propre code.")}
        >
          {approvers.length > 0 ? (
            <StaffGrid staff={approvers} onPick={(approver) => setView({ name: "approverPin", member, approver })} />
          ) : (
            <p className="max-w-md text-center text-base text-muted">
              {tr(
                "Aucun manager avec un code PIN : le patron peut le faire dans Équipe, ou connectez-vous avec un e-mail.",
              )}
            </p>
          )}
          {member.role === "ADMIN" && (
            // An owner without a colleague to ask has no other way in.
            <button
              type="button"
              onClick={() => setView({ name: "ownerPassword", member })}
              className={cn(
                "mt-4",
                approvers.length > 0 ? LINK : [ds.button.base, ds.button.action, ds.focusRing, "h-14 px-6 text-base"],
              )}
            >
              {tr("Avec mon mot de passe")}
            </button>
          )}
        </Step>
      );
    }

    case "ownerPassword":
      return (
        <Step title={member.name} subtitle={tr("Mot de passe de votre compte")}>
          <PasswordStep
            onNext={(password) => setView({ name: "newPin", member, approval: { by: "password", password } })}
          />
        </Step>
      );

    case "approverPin": {
      const { approver } = view;
      const next = (pin: string) => setView({ name: "newPin", member, approval: { by: "colleague", approver, pin } });

      return (
        <Step title={approver.name} subtitle={tr("Code PIN de {{p0}} pour valider", { p0: approver.name })} hasPad>
          <PinPad key={`approver ${approver.id}`} onSubmit={(pin) => void next(pin)} submitLabel={tr("Valider")} />
        </Step>
      );
    }

    case "newPin":
      return (
        <Step title={member.name} subtitle={tr("Choisissez votre nouveau code (4 chiffres)")} hasPad>
          <PinPad
            key="new"
            onSubmit={(newPin) => void setView({ ...view, name: "confirmPin", newPin })}
            submitLabel={tr("Suivant")}
          />
        </Step>
      );

    case "confirmPin": {
      const save = async (pin: string) => {
        if (pin !== view.newPin) return tr("Les deux codes ne sont pas pareils");
        const failure = await saveNewPin(member, view.approval, pin);
        if (failure?.isRefused) setView(approvalStep(member, view.approval));
        return failure ? failure.problem : signInWithPin(member, pin);
      };

      return (
        <Step title={member.name} subtitle={tr("Tapez à nouveau le nouveau code")} hasPad>
          <PinPad key="confirm" onSubmit={save} submitLabel={tr("Enregistrer")} />
        </Step>
      );
    }
  }
}

function PasswordStep({ onNext }: { onNext: (password: string) => void }) {
  const [password, setPassword] = useState("");

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (password !== "") onNext(password);
  };

  return (
    <form onSubmit={submit} className="flex w-full max-w-sm flex-col gap-4">
      <input
        type="password"
        autoFocus
        autoComplete="current-password"
        aria-label={tr("Mot de passe")}
        placeholder={tr("Mot de passe")}
        value={password}
        onChange={(event) => setPassword(event.target.value)}
        className={cn(ds.form.surfaceInput, "h-14 text-lg")}
      />
      <POSButton type="submit" variant="action" size="lg" disabled={password === ""}>
        {tr("Suivant")}
      </POSButton>
    </form>
  );
}
