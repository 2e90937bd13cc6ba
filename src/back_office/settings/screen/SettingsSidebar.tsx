/*
 * Draws the navigation column of the settings: the way back, a search field, a shortcut to the
 * establishment, logging out and the grouped sections. The typed query is the only state kept
 * here; each render sends it with the sections through searchSettingsSections and draws the groups
 * that come back. Choosing a section only calls onSectionChange, and the highlight moves when the
 * parent hands down another activeSectionId.
 */
import { ArrowLeft, ChevronRight, LogOut, Store } from "lucide-react";
import { useState } from "react";
import { tr } from "@/i18n";
import { cn, ds, SearchInput } from "@/ui/kit";
import { ToneIcon } from "@/ui/settings";
import type { SettingsEntry, SettingsSectionId } from "./sections";
import { searchSettingsSections } from "./sectionSearch";

export interface SectionBadge {
  text: string;
  /** Something is wrong there. */
  alert?: boolean;
}

interface SettingsSidebarProps {
  sections: readonly SettingsEntry[];
  /**
   * May name a section that no group shows, such as "langue" without a search; then no button is
   * highlighted.
   */
  activeSectionId: SettingsSectionId;
  onSectionChange: (id: SettingsSectionId) => void;
  /**
   * Undefined or empty text leaves the establishment shortcut out.
   */
  establishmentName?: string | undefined;
  /**
   * Keyed by section id; a section without an entry gets no badge.
   */
  badges?: Partial<Record<SettingsSectionId, SectionBadge>>;
  onBack: () => void;
  /**
   * Hides the column with a class below the lg width instead of taking it out of the tree, so a
   * typed query survives while a narrow screen shows the section.
   */
  hiddenOnNarrow?: boolean;
  onLogout: () => void;
}

/**
 * An alert becomes a coloured pill with a dot, anything else plain muted text. The dot is hidden
 * from screen readers, which read the text alone.
 */
const Badge = ({ text, alert }: SectionBadge) =>
  alert ? (
    <span className="inline-flex items-center gap-1.5 rounded-full bg-warning-solid/15 px-2 py-0.5 text-xs font-bold tabular-nums text-warning">
      <span aria-hidden className="size-1.5 rounded-full bg-warning-solid" />
      {text}
    </span>
  ) : (
    <span className="text-sm tabular-nums text-muted">{text}</span>
  );

/**
 * One row of the navigation. The active state is given twice, by colour for the eye and by
 * aria-current for assistive technology; the test of a repeated tap also finds the open section
 * through aria-current.
 */
function SectionButton({
  section,
  isActive,
  badge,
  onClick,
}: {
  section: SettingsEntry;
  isActive: boolean;
  badge: SectionBadge | undefined;
  onClick: () => void;
}) {
  return (
    <button
      type="button"
      aria-current={isActive ? "page" : undefined}
      onClick={onClick}
      className={cn(
        "focus-halo flex min-h-12 w-full items-center gap-3 rounded-md px-3 py-1.5 text-start text-[15px] text-main transition-colors",
        isActive ? "bg-action/12 font-bold" : "can-hover:bg-surface-2",
      )}
    >
      <ToneIcon tone={section.tone} icon={section.icon} />
      <span className="min-w-0 flex-1 truncate">{section.label}</span>
      {badge && <Badge {...badge} />}
    </button>
  );
}

export function SettingsSidebar({
  sections,
  activeSectionId,
  onSectionChange,
  establishmentName,
  badges = {},
  onBack,
  hiddenOnNarrow = false,
  onLogout,
}: SettingsSidebarProps) {
  // Kept as typed, spaces included, because it feeds the input back; searchSettingsSections trims
  // its own copy.
  const [query, setQuery] = useState("");
  // Worked out anew on each render, so the result follows the query, the rights and the language
  // without an effect. Groups arrive without empty ones, so the first item's id can serve as the
  // React key; titles could not, since several groups have an empty one.
  const groups = searchSettingsSections(sections, query);

  return (
    <nav
      aria-label={tr("Réglages")}
      className={cn(
        "flex h-full w-full flex-col gap-4 overflow-y-auto border-e border-border bg-surface p-4 lg:w-[380px] lg:shrink-0",
        hiddenOnNarrow && "max-lg:hidden",
      )}
    >
      <div>
        <button
          type="button"
          onClick={onBack}
          className="focus-halo -ms-1 flex h-11 items-center gap-1.5 rounded-md pe-3 text-sm font-semibold text-action-text can-hover:underline"
        >
          <ArrowLeft aria-hidden size={18} className="rtl:-scale-x-100" />
          {tr("Modules")}
        </button>
        <h1 className="font-display text-3xl font-bold text-main">{tr("Réglages")}</h1>
      </div>
      <SearchInput
        value={query}
        onChange={setQuery}
        onClear={() => setQuery("")}
        placeholder={tr("Rechercher : SIRET, Uber Eats, marge…")}
        aria-label={tr("Rechercher dans les réglages")}
        containerClassName="shrink-0"
      />
      {establishmentName && query === "" && (
        <button
          type="button"
          onClick={() => onSectionChange("etablissement")}
          className="focus-halo flex shrink-0 items-center gap-3 rounded-lg border border-border bg-background p-3 text-start transition-colors can-hover:bg-surface-2"
        >
          <ToneIcon tone="ink" icon={Store} />
          <span className="min-w-0 flex-1">
            <span className={ds.text.eyebrow}>{tr("Caisse principale")}</span>
            <span className="block truncate font-semibold text-main">{establishmentName}</span>
            <span className="block text-[13px] text-muted">{tr("Établissement, horaires")}</span>
          </span>
          <ChevronRight aria-hidden size={18} className="text-light rtl:-scale-x-100" />
        </button>
      )}
      <button
        type="button"
        onClick={onLogout}
        className="focus-halo flex h-11 shrink-0 items-center gap-3 rounded-md px-3 text-[15px] font-semibold text-error transition-colors can-hover:bg-error/10"
      >
        <LogOut aria-hidden size={18} className="rtl:-scale-x-100" />
        {tr("Se déconnecter")}
      </button>
      {groups.length === 0 && <p className="px-3 py-6 text-center text-sm text-muted">{tr("Aucun réglage trouvé.")}</p>}
      {groups.map(({ title, items }) => (
        <div key={items[0]?.id} role="group" aria-label={title || undefined}>
          {title && <h2 className={cn(ds.text.eyebrow, "mb-1 px-3")}>{title}</h2>}
          {items.map((section) => (
            <SectionButton
              key={section.id}
              section={section}
              isActive={section.id === activeSectionId}
              badge={badges[section.id]}
              onClick={() => onSectionChange(section.id)}
            />
          ))}
        </div>
      ))}
    </nav>
  );
}
