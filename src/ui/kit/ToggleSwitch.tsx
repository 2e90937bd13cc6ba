import { clsx } from "clsx";
import type { MouseEvent, MouseEventHandler } from "react";

const SIZES = {
  sm: { track: "h-7 w-12", knob: "start-1 size-5", travel: "translate-x-5 rtl:-translate-x-5" },
  md: { track: "h-9 w-14", knob: "start-1 size-7", travel: "translate-x-5 rtl:-translate-x-5" },
  settings: { track: "h-8 w-[52px]", knob: "start-0.5 size-7", travel: "translate-x-5 rtl:-translate-x-5" },
  lg: { track: "h-12 w-16", knob: "start-1 size-8", travel: "translate-x-6 rtl:-translate-x-6" },
} as const;

export interface ToggleSwitchProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** Its accessible name and hover title. */
  label?: string;
  size?: keyof typeof SIZES;
  disabled?: boolean;
  /** Sees the tap first; `event.preventDefault()` keeps the switch as it is. */
  onClick?: MouseEventHandler<HTMLButtonElement>;
  className?: string;
  id?: string;
}

export function ToggleSwitch({
  checked,
  onChange,
  label,
  size = "md",
  disabled,
  onClick,
  className,
  id,
}: ToggleSwitchProps) {
  const { track, knob, travel } = SIZES[size];

  const press = (event: MouseEvent<HTMLButtonElement>) => {
    // A switch often stands in a row that can be tapped itself.
    event.stopPropagation();
    onClick?.(event);
    if (!event.defaultPrevented) onChange(!checked);
  };

  return (
    <button
      type="button"
      role="switch"
      id={id}
      aria-checked={checked}
      aria-label={label}
      title={label}
      disabled={disabled}
      onClick={press}
      className={clsx(
        "touch-target focus-halo relative inline-flex shrink-0 items-center rounded-full inset-ring transition-colors duration-200 disabled:opacity-50",
        checked ? "bg-action inset-ring-transparent" : "bg-border inset-ring-light/50",
        track,
        className,
      )}
    >
      <span
        aria-hidden
        className={clsx(
          "absolute top-1/2 -translate-y-1/2 rounded-full bg-white shadow-raised transition-transform duration-200",
          knob,
          checked && travel,
        )}
      />
    </button>
  );
}
