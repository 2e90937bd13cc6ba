/*
 * Edits what the kitchen screens and the screen of ready orders show, saving at each change. The
 * server keeps the settings in two nested groups, while the draft works on a flat record with keys
 * such as "kds.sound". `flat` converts on the way in and `nested` on the way out, so the two must
 * stay exact opposites. Both the first load and the answer to a save pass through `flat`.
 */
import { getClient } from "@/core/http/client";
import { withStart } from "@/core/lib/edits";
import { tr } from "@/i18n";
import {
  refusal,
  SelectSettingRow,
  SettingsLoader,
  SettingsSection,
  SettingsToggleRow,
  useSettingsDraft,
} from "@/ui/settings";

/**
 * The shape on the server. Other top-level fields may come along, and `flat` carries them through
 * untyped.
 */
interface KdsSettings {
  kds: { lateAlertMinutes: number; sound: boolean; order: "OLDEST_FIRST" | "NEWEST_FIRST"; hideReady: boolean };
  cds: {
    showPreparing: boolean;
    showReady: boolean;
    readyDisplayMinutes: number;
    sound: boolean;
    idleScreen: "LOGO" | "NONE";
  };
}

/** One setting each, so that a refusal takes back that one alone. */
type Flat = { [Key in keyof KdsSettings["kds"] as `kds.${Key}`]: KdsSettings["kds"][Key] } & {
  /**
   * The prefix keeps apart names that both groups use: `sound` becomes "kds.sound" and
   * "cds.sound". A setting added to `KdsSettings` gets its flat key by itself.
   */
  [Key in keyof KdsSettings["cds"] as `cds.${Key}`]: KdsSettings["cds"][Key];
};

const PATH = "/api/admin/kds/settings";

/** Whatever else the server keeps in the record stays as it is, and goes back with a save. */
const flat = ({ kds, cds, ...others }: KdsSettings): Flat =>
  ({
    ...others,
    ...Object.fromEntries(
      Object.entries({ kds, cds }).flatMap(([screen, values]) =>
        Object.entries(values).map(([name, value]) => [`${screen}.${name}`, value]),
      ),
    ),
  }) as Flat;

/**
 * Rebuilds the server's shape: {"kds.sound": true, "cds.sound": false, other: 1} becomes {other:
 * 1, kds: {sound: true}, cds: {sound: false}}.
 */
function nested(values: Flat): object {
  const entries = Object.entries(values);
  // The dot is part of the test, and the extra 1 in `slice` removes it: "kds.sound" cut at 4
  // leaves "sound".
  const of = (screen: string) =>
    Object.fromEntries(
      entries.flatMap(([name, value]) =>
        name.startsWith(`${screen}.`) ? [[name.slice(screen.length + 1), value]] : [],
      ),
    );

  // The dot is what tells a setting from the server's other fields, so those are kept when their
  // names have none.
  return { ...Object.fromEntries(entries.filter(([name]) => !name.includes("."))), kds: of("kds"), cds: of("cds") };
}

const fetchKdsSettings = async () => flat((await getClient().get<{ settings: KdsSettings }>(PATH)).data.settings);
/**
 * Both states are nested before `withStart` sees them, so that it works on the server's shape. The
 * answer, not what was sent, becomes the new record.
 */
const saveKdsSettings = async (values: Flat, before: Flat) =>
  flat(
    (await getClient().put<{ settings: KdsSettings }>(PATH, withStart(nested(values), nested(before)))).data.settings,
  );

/**
 * Suggestions, not limits: a stored 12 is added in its place, giving 5, 10, 12, 15, 20, 30. The
 * numeric comparison matters there, as a plain `sort` would compare as text and put 10 before 5.
 */
const KDS_LATE_ALERT_MINUTES = [5, 10, 15, 20, 30];
/**
 * The list is copied before it is handed out, so sorting for one value leaves this constant as it
 * is.
 */
const CDS_READY_DISPLAY_MINUTES = [2, 5, 10, 15, 30];

/** The usual choices, and the present one where it is another. */
export const withCurrentOption = (presets: readonly number[], value: number): number[] =>
  presets.includes(value) ? [...presets] : [...presets, value].sort((a, b) => a - b);

/** What the kitchen's screens and the screen of ready orders show. Each change is saved at once. */
export function LiveTrackingSection() {
  // `load` and `save` both yield flat records, so the draft deals with one shape throughout.
  const draft = useSettingsDraft<Flat>("live-tracking", {
    load: fetchKdsSettings,
    save: saveKdsSettings,
    onRefused: refusal("LiveTrackingSection:save", tr("Enregistrement impossible")),
  });
  // Each control passes a patch with a single key, which is what lets a refusal undo that setting
  // and leave the others.
  const apply = (patch: Partial<Flat>) => void draft.apply(patch);

  // A select gives its value as text, hence `Number` for the minutes. The two choices by name are
  // compared with one known value and otherwise take the other: anything but "NEWEST_FIRST" means
  // oldest first, and anything but "NONE" means the logo. This also satisfies the union types
  // without a cast.
  return (
    <SettingsLoader of={draft}>
      {(values) => (
        <>
          <SettingsSection title={tr("KDS — en cuisine")} footer={tr("Chaque KDS affiche les commandes de sa zone.")}>
            <SelectSettingRow
              label={tr("Alerte de retard")}
              value={values["kds.lateAlertMinutes"]}
              options={withCurrentOption(KDS_LATE_ALERT_MINUTES, values["kds.lateAlertMinutes"]).map((minutes) => ({
                value: minutes,
                label: `${tr("Après")} ${minutes} min`,
              }))}
              onChange={(event) => apply({ "kds.lateAlertMinutes": Number(event.target.value) })}
            />
            <SettingsToggleRow
              label={tr("Son à chaque nouvelle commande")}
              checked={values["kds.sound"]}
              onChange={(isOn) => apply({ "kds.sound": isOn })}
            />
            <SelectSettingRow
              label={tr("Ordre d'affichage")}
              value={values["kds.order"]}
              options={[
                { value: "OLDEST_FIRST", label: tr("Plus anciennes en premier") },
                { value: "NEWEST_FIRST", label: tr("Plus récentes en premier") },
              ]}
              onChange={(event) =>
                apply({ "kds.order": event.target.value === "NEWEST_FIRST" ? "NEWEST_FIRST" : "OLDEST_FIRST" })
              }
            />
            <SettingsToggleRow
              label={tr("Masquer les commandes prêtes")}
              checked={values["kds.hideReady"]}
              onChange={(isOn) => apply({ "kds.hideReady": isOn })}
            />
          </SettingsSection>
          <SettingsSection
            title={tr("CDS — en salle")}
            footer={tr("Le CDS affiche les numéros de commande pour prévenir les clients que leur commande est prête.")}
          >
            <SettingsToggleRow
              label={tr("Colonne « En préparation »")}
              checked={values["cds.showPreparing"]}
              onChange={(isOn) => apply({ "cds.showPreparing": isOn })}
            />
            <SettingsToggleRow
              label={tr("Colonne « Prête »")}
              checked={values["cds.showReady"]}
              onChange={(isOn) => apply({ "cds.showReady": isOn })}
            />
            <SelectSettingRow
              label={tr("Durée d'affichage d'une commande prête")}
              value={values["cds.readyDisplayMinutes"]}
              options={withCurrentOption(CDS_READY_DISPLAY_MINUTES, values["cds.readyDisplayMinutes"]).map(
                (minutes) => ({ value: minutes, label: `${minutes} min` }),
              )}
              onChange={(event) => apply({ "cds.readyDisplayMinutes": Number(event.target.value) })}
            />
            <SettingsToggleRow
              label={tr("Son à chaque commande prête")}
              checked={values["cds.sound"]}
              onChange={(isOn) => apply({ "cds.sound": isOn })}
            />
            <SelectSettingRow
              label={tr("Écran de veille")}
              value={values["cds.idleScreen"]}
              options={[
                { value: "LOGO", label: tr("Logo de l’établissement") },
                { value: "NONE", label: tr("Aucun") },
              ]}
              onChange={(event) => apply({ "cds.idleScreen": event.target.value === "NONE" ? "NONE" : "LOGO" })}
            />
          </SettingsSection>
        </>
      )}
    </SettingsLoader>
  );
}
