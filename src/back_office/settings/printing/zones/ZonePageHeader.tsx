/*
 * Draws the top of a zone's page: the way back, then icon, eyebrow, name and an optional chip in
 * one row, then an optional status line. It keeps no state. The name is a slot filled by the
 * caller, with ZoneName for fixed text or a field where it can be edited.
 */
import { type LucideIcon, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { BackLink, type Tone, ToneIcon } from "@/ui/settings";

interface ZonePageHeaderProps {
  tone: Tone;
  icon: LucideIcon;
  eyebrow: string;
  /** The name, or the field that changes it. */
  name: ReactNode;
  chip?: { text: string; isOn: boolean };
  /**
   * A fault adds the triangle and the warning colour, but the triangle is hidden from screen
   * readers, so the text itself has to say what is wrong.
   */
  status?: { text: string; isFault: boolean };
  onBack: () => void;
}

export function ZonePageHeader({ tone, icon, eyebrow, name, chip, status, onBack }: ZonePageHeaderProps) {
  return (
    <div className="flex flex-col gap-3">
      <BackLink onClick={onBack}>{tr("Toutes les zones")}</BackLink>
      <header className="flex items-center gap-4">
        <ToneIcon large tone={tone} icon={icon} />
        <div className="min-w-0 flex-1">
          <p className={ds.text.eyebrow}>{eyebrow}</p>
          {name}
        </div>
        {chip && (
          <span className={cn(ds.badge.base, chip.isOn ? ds.badge.success : ds.badge.warning)}>{chip.text}</span>
        )}
      </header>
      {status && (
        <p className={cn("flex gap-2 text-sm", status.isFault ? "font-semibold text-warning" : "text-muted")}>
          {status.isFault && <TriangleAlert aria-hidden size={18} className="shrink-0" />}
          {status.text}
        </p>
      )}
    </div>
  );
}

export const ZoneName = ({ children }: { children: string }) => (
  <h2 className="font-display text-2xl font-bold text-main">{children}</h2>
);
