/*
 * Renders the menu of things a floor plan can receive: a table, a wall, catalogue decor and a
 * background image. The panel keeps no state of its own; each button calls a callback from the
 * props, so the parent does the actual editing. The drawer is only a dialog shell around whatever
 * children it is given, so the caller has to pass the panel in.
 */
import {
  Armchair,
  BrickWall,
  DoorOpen,
  ImagePlus,
  Leaf,
  type LucideIcon,
  RectangleHorizontal,
  Spline,
  Trash2,
  Type,
  Wine,
} from "lucide-react";
import type { ReactNode } from "react";
import { tr } from "@/i18n";
import type { DecorType } from "@/tables/store/floorData";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { cn, ds } from "@/ui/kit";
import { DECOR_LIBRARY } from "./editorCatalogue";

export interface DecorPanelProps {
  /**
   * Shows the remove button only when true; the import button stays either way.
   */
  hasBackground: boolean;
  onAddTable: () => void;
  onDrawWall: () => void;
  /**
   * Receives only the catalogue type, so choosing a position or size is up to the parent.
   */
  onAddDecor: (type: DecorType) => void;
  onImport: () => void;
  onClearBackground: () => void;
}

/**
 * Partial on purpose: a catalogue type without an entry here still compiles and falls back to the
 * Type icon, the same one text uses.
 */
const ICONS: Readonly<Partial<Record<DecorType, LucideIcon>>> = {
  wall: BrickWall,
  window: RectangleHorizontal,
  door: DoorOpen,
  bar: Wine,
  plant: Leaf,
  text: Type,
};

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section>
    <h3 className={cn(ds.text.eyebrow, "mb-2")}>{title}</h3>
    <div className="grid grid-cols-2 gap-2">{children}</div>
  </section>
);

const Entry = ({
  icon: Icon,
  label,
  title,
  isWide = false,
  onClick,
}: {
  icon: LucideIcon;
  label: string;
  title?: string;
  /**
   * Spans both columns of the two-column grid in Section, so it has an effect only inside that
   * grid.
   */
  isWide?: boolean;
  onClick: () => void;
}) => (
  <button
    type="button"
    title={title}
    onClick={onClick}
    className={cn(
      ds.button.base,
      ds.button.secondary,
      ds.focusRing,
      "min-h-12 flex-col gap-1 px-2 py-2 text-sm",
      isWide && "col-span-2 flex-row",
    )}
  >
    <Icon aria-hidden size={20} className="text-muted" />
    {label}
  </button>
);

/** What can be put into a room. */
export function DecorPanel({
  hasBackground,
  onAddTable,
  onDrawWall,
  onAddDecor,
  onImport,
  onClearBackground,
}: DecorPanelProps) {
  return (
    <div className="flex flex-col gap-5">
      <Section title={tr("Tables")}>
        <Entry icon={Armchair} label={tr("Nouvelle table")} isWide onClick={onAddTable} />
      </Section>
      <Section title={tr("Decor")}>
        <Entry
          icon={Spline}
          label={tr("Tracer un mur")}
          title={tr("Tracer un mur point par point")}
          isWide
          onClick={onDrawWall}
        />
        {DECOR_LIBRARY.map(({ type, label }) => (
          <Entry
            key={type}
            icon={ICONS[type] ?? Type}
            label={label()}
            title={tr("Ajouter {{p0}}", { p0: label() })}
            onClick={() => onAddDecor(type)}
          />
        ))}
      </Section>
      <Section title={tr("Plan d arriere-plan")}>
        <Entry icon={ImagePlus} label={tr("Importer une image")} isWide onClick={onImport} />
        {hasBackground && <Entry icon={Trash2} label={tr("Retirer le plan")} isWide onClick={onClearBackground} />}
      </Section>
    </div>
  );
}

/** The same from the side, where the plan needs the whole width. */
export function DecorDrawer({ onClose, children }: { onClose: () => void; children: ReactNode }) {
  // Translated during render rather than once at module load, and shared by the frame's label and
  // the visible header so the two can't drift apart.
  const title = tr("Decor et tables");

  return (
    <DialogFrame label={title} side="start" maxWidth="max-w-72" onDismiss={onClose}>
      <DialogHeader onClose={onClose}>{title}</DialogHeader>
      <DialogBody className="p-4">{children}</DialogBody>
    </DialogFrame>
  );
}
