import { clsx } from "clsx";
import type { KeyboardEvent, ReactNode } from "react";
import { guardedNavigate } from "../unsaved/unsavedChangesStore";
import { fadeEnd, sidewaysLine } from "./sideways";

export interface ModuleTab<Id extends string = string> {
  id: Id;
  label: ReactNode;
  icon?: ReactNode;
  badge?: ReactNode;
}

export interface ModuleTabsProps<Id extends string = string> {
  tabs: readonly ModuleTab<Id>[];
  active: Id;
  onChange: (id: Id) => void;
  className?: string;
  "aria-label"?: string;
}

const STEPS: Readonly<Record<string, number>> = { ArrowRight: 1, ArrowLeft: -1 };

/** The arrow keys walk along the tabs as people see them, whatever the reading direction. */
function moveFocus(event: KeyboardEvent<HTMLDivElement>) {
  const step = STEPS[event.key];
  if (!step) return;

  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')];
  const index = tabs.indexOf(event.target as HTMLElement);
  if (index < 0) return;

  const forward = document.documentElement.dir === "rtl" ? -step : step;
  event.preventDefault();
  tabs[(index + forward + tabs.length) % tabs.length]?.focus();
}

/**
 * On a narrow screen the chosen tab may lie beside the visible ones. It grows when its badge arrives, and a tablet is
 * turned.
 */
function keepInView(tab: HTMLElement | null) {
  if (!tab) return undefined;

  const sizes = new ResizeObserver(() => tab.scrollIntoView?.({ block: "nearest", inline: "center" }));
  sizes.observe(tab);
  if (tab.parentElement) sizes.observe(tab.parentElement);
  return () => sizes.disconnect();
}

export function ModuleTabs<Id extends string>({
  tabs,
  active,
  onChange,
  className,
  "aria-label": label,
}: ModuleTabsProps<Id>) {
  return (
    <div
      ref={fadeEnd}
      role="tablist"
      tabIndex={-1}
      aria-label={label}
      onKeyDown={moveFocus}
      className={clsx(sidewaysLine, "gap-1", className)}
    >
      {tabs.map((tab) => {
        const selected = tab.id === active;

        return (
          <button
            key={tab.id}
            type="button"
            role="tab"
            ref={selected ? keepInView : undefined}
            aria-selected={selected}
            onClick={() => {
              if (!selected) guardedNavigate(() => onChange(tab.id));
            }}
            className={clsx(
              "relative inline-flex h-11 shrink-0 items-center gap-2 whitespace-nowrap rounded-sm px-3 text-sm font-semibold transition-colors focus-visible:-outline-offset-2",
              selected ? "text-action-text" : "text-muted can-hover:text-main",
            )}
          >
            {tab.icon}
            {tab.label}
            {tab.badge}
            {selected && <span aria-hidden className="absolute inset-x-3 bottom-0 h-0.5 rounded-full bg-action" />}
          </button>
        );
      })}
    </div>
  );
}
