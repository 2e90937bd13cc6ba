import { ChevronLeft, type LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { ds } from "../kit/tokens";
import type { Tone } from "./tone";
import { ToneIcon } from "./ToneIcon";

interface SettingsSubviewProps {
  title: string;
  onBack: () => void;
  /** What the way back leads to. */
  parent?: string;
  header?: { icon: LucideIcon; tone: Tone; eyebrow: string; description: string };
  children: ReactNode;
}

/** A page inside a settings section. */
export function SettingsSubview({
  title,
  onBack,
  parent = "Tickets & impression",
  header,
  children,
}: SettingsSubviewProps) {
  return (
    <div className="flex flex-col gap-6">
      <BackLink onClick={onBack}>{parent}</BackLink>
      {header ? (
        <header className="flex items-center gap-4">
          <ToneIcon large tone={header.tone} icon={header.icon} />
          <div className="min-w-0">
            <p className={ds.text.eyebrow}>{header.eyebrow}</p>
            <h2 className="font-display text-2xl font-bold text-main">{title}</h2>
            <p className="mt-1 text-sm text-muted">{header.description}</p>
          </div>
        </header>
      ) : (
        <h2 className="font-display text-2xl font-bold text-main">{title}</h2>
      )}
      {children}
    </div>
  );
}

/** Leads out of a page inside a section. "Back" of a phone presses it too. */
export function BackLink({ onClick, children }: { onClick: () => void; children: ReactNode }) {
  return (
    <button
      type="button"
      data-back
      onClick={onClick}
      className="focus-halo -ms-2 flex h-11 items-center gap-1 self-start rounded-md pe-3 text-sm font-semibold text-action-text can-hover:underline"
    >
      <ChevronLeft aria-hidden size={20} className="rtl:-scale-x-100" />
      {children}
    </button>
  );
}
