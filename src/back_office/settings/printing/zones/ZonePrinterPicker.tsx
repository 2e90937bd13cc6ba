/*
 * Lets the user choose one printer among cards, each a native radio, and test the chosen one on
 * the spot. The choice itself belongs to the caller: it comes in as a path and goes out through
 * onChange, while only the open rename form and the open adding section are kept here. The
 * printers come from the shared store, so one that is added or renamed there shows up without the
 * caller's help. A chosen path the store does not know gets a card of its own, so the choice stays
 * visible.
 */
import { CircleOff, Pencil, Plus, Printer, TriangleAlert } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { cn, ds, POSButton } from "@/ui/kit";
import { renamePrinter } from "../model/printerChanges";
import { printerDisplayName, printerPathKindLabel } from "../model/printerLabels";
import { AddPrinterSections } from "../printers/AddPrinterSections";
import { usePrinting } from "../printingContext";
import { PrinterRenameForm } from "./PrinterRenameForm";

interface ZonePrinterPickerProps {
  /** The chosen printer's path, without the mark of label printers; empty for none. */
  value: string;
  /**
   * Gets the path of the card that was picked, or an empty string for the card that prints
   * nothing.
   */
  onChange: (path: string) => void;
  label?: string;
  /** Offers to print nothing, in these words. */
  noneLabel?: string;
  /** Who else prints where. */
  usage: ReadonlyMap<string, readonly string[]>;
  /** Marked as the printer of the customers' receipts. */
  ticketPrinterPath?: string | null;
  onTest: (path: string) => void;
  /** A second test, of the real document. */
  documentTest?: { label: string; onTest: (path: string) => void };
  /** Without it, printers are added in this place: leaving would lose what is not saved yet. */
  onOpenPrinters?: () => void;
}

interface CardProps {
  /**
   * The radio name, the same for the cards of one picker: the browser lets arrow keys move only
   * among radios that share it.
   */
  group: string;
  isChosen: boolean;
  onChoose: () => void;
  icon: ReactNode;
  title: string;
  detail?: string;
  chips?: readonly string[];
  onRename?: () => void;
  children?: ReactNode;
}

/**
 * The label holds the radio, icon and texts, so a tap on any of them chooses the card. The rename
 * button, chips and children stay outside it, otherwise pressing a test button or typing a new
 * name would also choose the card.
 */
function Card({ group, isChosen, onChoose, icon, title, detail, chips = [], onRename, children }: CardProps) {
  return (
    <div
      className={cn(
        "flex flex-col gap-3 rounded-lg border p-3 transition-colors",
        isChosen ? "border-action bg-action/8 inset-ring inset-ring-action" : "border-border bg-surface",
      )}
    >
      <div className="flex items-start gap-2">
        <label className="flex min-h-11 min-w-0 flex-1 cursor-pointer items-center gap-3">
          <input
            type="radio"
            name={group}
            checked={isChosen}
            onChange={onChoose}
            className="size-5 shrink-0 accent-action"
          />
          <span className="shrink-0 text-muted">{icon}</span>
          <span className="min-w-0">
            <span className="block font-semibold wrap-anywhere text-main">{title}</span>
            {detail && <span className="block text-[13px] text-muted">{detail}</span>}
          </span>
        </label>
        {onRename && (
          <button
            type="button"
            aria-label={tr("Renommer {{p0}}", { p0: title })}
            title={tr("Renommer {{p0}}", { p0: title })}
            onClick={onRename}
            className={ds.iconButton}
          >
            <Pencil aria-hidden size={18} />
          </button>
        )}
      </div>
      {chips.length > 0 && (
        <p className="flex flex-wrap gap-1.5">
          {chips.map((chip, index) => (
            <span key={`${index} ${chip}`} className={cn(ds.badge.base, ds.badge.neutral)}>
              {chip}
            </span>
          ))}
        </p>
      )}
      {children}
    </div>
  );
}

/** The printers as cards, to say where something comes out. */
export function ZonePrinterPicker({
  value,
  onChange,
  label,
  noneLabel,
  usage,
  ticketPrinterPath,
  onTest,
  documentTest,
  onOpenPrinters,
}: ZonePrinterPickerProps) {
  // Two pickers on one page need different radio names, or the browser would treat their cards as
  // a single group.
  const group = useId();
  const printers = useStore(knownPrintersStore, (state) => state.printers);
  const { tests, canPrint } = usePrinting();
  // The path of the printer being renamed. A single value, so opening the form on one card closes
  // it on another.
  const [renaming, setRenaming] = useState<string>();
  const [isAdding, setAdding] = useState(false);
  // With printers A and B, a value of C is missing, A is not, and an empty value is not either
  // since it means no printer.
  const isMissing = value !== "" && !printers.some(({ path }) => path === value);

  // Shown on the chosen card only. A running test disables the buttons, whichever printer it is
  // for. The label serves as key, so documentTest needs a label other than that of the plain test.
  const testButtons = (path: string) => (
    <div className="flex flex-wrap gap-2">
      {[{ label: tr("Tester imprimante"), onTest }, ...(documentTest ? [documentTest] : [])].map((test) => (
        <POSButton
          key={test.label}
          variant="secondary"
          size="sm"
          disabled={!canPrint || tests.running !== null}
          onClick={() => test.onTest(path)}
          className="px-4"
        >
          {test.label}
        </POSButton>
      ))}
    </div>
  );
  // With onOpenPrinters the button leads elsewhere, so isAdding stays false and there is no
  // expanded state to announce. Without it, the button opens and closes the section under the
  // cards.
  const more = (
    <button
      type="button"
      {...(onOpenPrinters ? {} : { "aria-expanded": isAdding })}
      onClick={onOpenPrinters ?? (() => setAdding(!isAdding))}
      className="focus-halo flex min-h-11 items-center gap-2 self-start rounded-md px-2 text-sm font-semibold text-action-text can-hover:underline"
    >
      <Plus aria-hidden size={18} />
      {tr("Ajouter ou rechercher une imprimante")}
    </button>
  );

  // Takes the place of the cards when no printer is known and none is missing. A missing choice
  // still brings the cards, so that it can be seen and tested.
  const nothing = (
    <div className="rounded-lg border border-dashed border-border p-4">
      <p className="font-semibold text-main">{tr("Aucune imprimante connectée à cette caisse")}</p>
      <p className="mb-2 mt-1 text-sm text-muted">
        {tr("Branche ou recherche l’imprimante, puis reviens la choisir ici.")}
      </p>
      {more}
    </div>
  );

  // The card of a missing printer is already chosen, so choosing it does nothing. It goes away
  // once another card is picked, as isMissing follows from the value.
  const cards = (
    <>
      <div role="radiogroup" aria-label={label ?? tr("Imprimante du bon")} className="grid gap-2 sm:grid-cols-2">
        {noneLabel && (
          <Card
            group={group}
            isChosen={value === ""}
            onChoose={() => onChange("")}
            icon={<CircleOff aria-hidden size={20} />}
            title={noneLabel}
          />
        )}
        {printers.map(({ path, name }) => (
          <Card
            key={path}
            group={group}
            isChosen={path === value}
            onChoose={() => onChange(path)}
            icon={<Printer aria-hidden size={20} />}
            title={printerDisplayName(name, path)}
            detail={printerPathKindLabel(path)}
            chips={[...(path === ticketPrinterPath ? [tr("Ticket client")] : []), ...(usage.get(path) ?? [])]}
            onRename={() => setRenaming(path)}
          >
            {renaming === path && (
              <PrinterRenameForm
                name={name}
                onDone={(newName) => {
                  // The form closes whatever it hands back; without a new name the printer keeps
                  // the one it has.
                  setRenaming(undefined);
                  if (newName) renamePrinter(path, newName);
                }}
              />
            )}
            {path === value && testButtons(path)}
          </Card>
        ))}
        {isMissing && (
          <Card
            group={group}
            isChosen
            onChoose={() => undefined}
            icon={<TriangleAlert aria-hidden size={20} className="text-warning" />}
            title={value}
            detail={tr("Non trouvée sur le réseau")}
            chips={usage.get(value) ?? []}
          >
            {testButtons(value)}
          </Card>
        )}
      </div>
      {more}
    </>
  );

  return (
    <div className="flex flex-col gap-2">
      {printers.length === 0 && !isMissing ? nothing : cards}
      {isAdding && <AddPrinterSections />}
    </div>
  );
}
