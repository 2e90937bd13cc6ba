import { useState } from "react";
import { useStore } from "zustand";
import { OFFLINE_TEMP_PREFIX } from "@/core/adminQueue/adminMutations";
import { isLocalhostUrl } from "@/core/session/serverUrl";
import { removeTables } from "@/dining/editor/history/edits";
import { tr } from "@/i18n";
import { floorPlan } from "@/tables/floor/floorPlan";
import { tableStore } from "@/tables/store/tableStore";
import { tableTitle } from "@/tables/tableName";
import { cn, ds, POSButton } from "@/ui/kit";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { useUnsavedGuard } from "@/ui/unsaved";
import { collectLink, orderingSiteUrl, tableLink } from "./orderingSite";
import { QrLinkDialog } from "./QrLinkDialog";
import { TableEditRow } from "./TableEditRow";
import { type TableForm, validateNewTable } from "./tableForm";

const EMPTY_FORM: TableForm = { name: "", seats: "4" };

/** The tables as a plain list, and the codes that customers scan. */
export function TablesSection() {
  const { tables, sessions } = useStore(tableStore);
  const [form, setForm] = useState(EMPTY_FORM);
  const [shownCode, setShownCode] = useState<{ title: string; url: string }>();
  const table = validateNewTable(form);

  const add = () => {
    if (!table) return;

    // This list knows no rooms, and a new restaurant has none: its first table brings one.
    if (floorPlan.addTable(table) === null) {
      floorPlan.addRoom(tr("Salle {{p0}}", { p0: 1 }));
      floorPlan.addTable(table);
    }

    setForm(EMPTY_FORM);
  };

  useUnsavedGuard(
    table !== undefined,
    async () => add(),
    () => setForm(EMPTY_FORM),
  );

  /** A code holds the id that the server gives the table. */
  const codes = tables.filter(({ id }) => !id.startsWith(OFFLINE_TEMP_PREFIX));

  return (
    <>
      <SettingsSection
        title={tr("Tables ({{p0}})", { p0: tables.length })}
        footer={tr("Ajoute une table pour activer le plan de salle.")}
      >
        {tables.length === 0 && <SettingsRow label={tr("Aucune table configuree")} />}
        {tables.map((entry) => (
          <TableEditRow
            key={entry.id}
            table={entry}
            hasSession={sessions[entry.id] !== undefined}
            onUpdate={floorPlan.updateTable}
            onRemove={(id) => void removeTables([id])}
          />
        ))}
        <form
          noValidate
          className="flex flex-wrap items-center gap-2 px-4 py-3"
          onSubmit={(event) => {
            event.preventDefault();
            add();
          }}
        >
          <input
            aria-label={tr("Nom de la nouvelle table")}
            placeholder={tr("Nom (ex: T11, Terrasse...)")}
            value={form.name}
            onChange={(event) => setForm({ ...form, name: event.target.value })}
            className={cn(ds.input, "min-w-40 flex-1")}
          />
          <input
            type="number"
            min={1}
            max={20}
            aria-label={tr("Places de la nouvelle table")}
            value={form.seats}
            onChange={(event) => setForm({ ...form, seats: event.target.value })}
            className={cn(ds.input, "w-20")}
          />
          <POSButton type="submit" disabled={!table}>
            {tr("Ajouter")}
          </POSButton>
        </form>
      </SettingsSection>

      <SettingsSection
        title={tr("QR codes")}
        footer={
          isLocalhostUrl(orderingSiteUrl()) &&
          tr(
            "Ces codes mènent à cet ordinateur, qu'un téléphone ne trouve pas sous ce nom : ouvre la caisse par son adresse dans le réseau avant de les imprimer.",
          )
        }
      >
        <SettingsRow
          label={tr("Click & Collect")}
          description={tr("Page commande en ligne")}
          onClick={() => setShownCode({ title: tr("Click & Collect"), url: collectLink() })}
        />
        {codes.map((entry) => (
          <SettingsRow
            key={entry.id}
            label={entry.name}
            description={tr("Menu QR table")}
            onClick={() => setShownCode({ title: tableTitle(entry.name), url: tableLink(entry.id) })}
          />
        ))}
      </SettingsSection>
      {shownCode && <QrLinkDialog {...shownCode} onClose={() => setShownCode(undefined)} />}
    </>
  );
}
