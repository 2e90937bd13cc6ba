import { Plus, Trash2 } from "lucide-react";
import { useEffect, useEffectEvent, useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { withStart } from "@/core/lib/edits";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds, EmptyState, ErrorRetry, Panel, POSButton } from "@/ui/kit";
import { guardedNavigate, useUnsavedGuard } from "@/ui/unsaved";
import type { Kiosk } from "../kiosk";
import { KioskProfileEditor } from "./KioskProfileEditor";
import {
  assignKioskProfileKiosks,
  createKioskProfile,
  DEFAULT_KIOSK_PROFILE,
  deleteKioskProfile,
  fetchKioskCategories,
  fetchKioskProfiles,
  type KioskCategory,
  type KioskProfile,
  type KioskProfileInput,
  profileHoursLabel,
  toKioskProfileInput,
  updateKioskProfile,
} from "./kioskProfiles";

interface Draft {
  id: string;
  input: KioskProfileInput;
  assigned: string[];
}

const draftOf = (profile: KioskProfile | undefined): Draft | undefined =>
  profile && { id: profile.id, input: toKioskProfileInput(profile), assigned: profile.kiosks.map(({ id }) => id) };

/** What each group of kiosks offers, and when. */
export function KioskProfilesTab({ kiosks }: { kiosks: readonly Kiosk[] }) {
  const [loaded, setLoaded] = useState<"loading" | "failed" | "done">("loading");
  const [profiles, setProfiles] = useState<readonly KioskProfile[]>([]);
  const [categories, setCategories] = useState<readonly KioskCategory[]>([]);
  const [draft, setDraft] = useState<Draft>();
  const [isBusy, setBusy] = useState(false);

  const read = () =>
    Promise.all([fetchKioskProfiles(), fetchKioskCategories()]).then(
      ([found, sold]) => {
        setProfiles(found);
        setCategories(sold);
        setDraft(draftOf(found[0]));
        setLoaded("done");
      },
      (error: unknown) => {
        reportError("kiosk-profiles-load", error);
        toast(tr("Impossible de charger les profils"), "error");
        setLoaded("failed");
      },
    );
  const readFirst = useEffectEvent(read);
  useEffect(() => void readFirst(), []);

  const readAgain = () => {
    setLoaded("loading");
    void read();
  };

  const run = async (operation: () => Promise<void>, done: string) => {
    setBusy(true);

    try {
      await operation();
      toast(done, "success");
    } catch (error) {
      reportError("kiosk-profiles", error);
      toast(tr("Action impossible"), "error");
      throw error;
    } finally {
      setBusy(false);
    }
  };

  const create = () =>
    run(async () => {
      const profile = await createKioskProfile(DEFAULT_KIOSK_PROFILE, profiles.length);
      setProfiles((known) => [...known, profile]);
      setDraft(draftOf(profile));
    }, tr("Profil créé"));
  const saved = draftOf(profiles.find(({ id }) => id === draft?.id));

  const save = async () => {
    if (!draft || !saved) return;
    await run(async () => {
      await updateKioskProfile(draft.id, withStart(draft.input, saved.input));
      await assignKioskProfileKiosks(draft.id, withStart({ kioskIds: draft.assigned }, { kioskIds: saved.assigned }));
      const found = await fetchKioskProfiles();
      setProfiles(found);
      setDraft(draftOf(found.find(({ id }) => id === draft.id)));
    }, tr("Profil enregistré"));
  };

  const remove = async () => {
    if (!draft) return;
    await run(async () => {
      await deleteKioskProfile(draft.id);
      const left = profiles.filter(({ id }) => id !== draft.id);
      setProfiles(left);
      setDraft(draftOf(left[0]));
    }, tr("Profil supprimé"));
  };

  useUnsavedGuard(JSON.stringify(draft) !== JSON.stringify(saved), save, () => setDraft(saved));
  /** Whoever pressed hears of a failure from the toast. */
  const press = (action: () => Promise<void>) => () => void action().catch(() => undefined);

  if (loaded === "loading") return <Panel aria-busy className="h-64 animate-pulse" />;
  if (loaded === "failed") return <ErrorRetry message={tr("Impossible de charger les profils")} onRetry={readAgain} />;

  return (
    <div className="grid items-start gap-5 md:grid-cols-[280px_1fr]">
      <div className="flex flex-col gap-3">
        <Panel padding="none" overflow="hidden" className="divide-y divide-border">
          {profiles.length === 0 && <EmptyState compact title={tr("Aucun profil")} />}
          {profiles.map((profile) => (
            <button
              key={profile.id}
              type="button"
              aria-pressed={profile.id === draft?.id}
              onClick={() => guardedNavigate(() => setDraft(draftOf(profile)))}
              className={cn(
                "block w-full px-4 py-3 text-start focus-visible:-outline-offset-2",
                profile.id === draft?.id ? "bg-success/10" : "can-hover:bg-surface-2",
              )}
            >
              <span className="block font-semibold">{profile.name}</span>
              <span className="block text-sm text-muted">
                {profile.kiosks.map(({ name }) => name).join(", ") || tr("Aucune borne")} · {profileHoursLabel(profile)}
              </span>
            </button>
          ))}
        </Panel>
        <POSButton variant="secondary" disabled={isBusy} onClick={() => guardedNavigate(press(create))}>
          <Plus aria-hidden size={18} />
          {tr("Nouveau profil")}
        </POSButton>
      </div>
      <div className="flex min-w-0 flex-col gap-4">
        {!draft && (
          <Panel>
            <EmptyState compact title={tr("Créez un profil pour adapter l'affichage de vos bornes")} />
          </Panel>
        )}
        {draft && (
          <>
            <KioskProfileEditor
              input={draft.input}
              onChange={(input) => setDraft({ ...draft, input })}
              categories={categories}
              kiosks={kiosks}
              assigned={draft.assigned}
              onAssign={(assigned) => setDraft({ ...draft, assigned })}
            />
            <div className="flex flex-wrap justify-end gap-2">
              <button
                type="button"
                disabled={isBusy}
                aria-label={tr("Supprimer le profil")}
                onClick={press(remove)}
                className={cn(ds.button.base, ds.button.ghost, ds.focusRing, "h-12 px-4 text-error")}
              >
                <Trash2 aria-hidden size={18} />
                {tr("Supprimer")}
              </button>
              <POSButton variant="action" disabled={isBusy || draft.input.name.trim() === ""} onClick={press(save)}>
                {tr("Enregistrer")}
              </POSButton>
            </div>
          </>
        )}
      </div>
    </div>
  );
}
