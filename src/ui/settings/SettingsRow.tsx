import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { cn } from "../kit/cn";
import { ds } from "../kit/tokens";

export interface SettingsSectionProps {
  title?: ReactNode;
  footer?: ReactNode;
  children: ReactNode;
}

/** Rows that belong together, in one card. */
export function SettingsSection({ title, footer, children }: SettingsSectionProps) {
  return (
    <section>
      {title && <h2 className={cn(ds.text.eyebrow, "mb-2 px-4")}>{title}</h2>}
      <div className="divide-y divide-border overflow-hidden rounded-lg border border-border bg-surface">
        {children}
      </div>
      {footer && <p className="mt-2 px-4 text-[13px] leading-relaxed text-muted">{footer}</p>}
    </section>
  );
}

export interface SettingsRowProps {
  label: ReactNode;
  description?: ReactNode;
  icon?: ReactNode;
  /** The value, at the end of the row. */
  children?: ReactNode;
  onClick?: () => void;
  expanded?: boolean;
  disabled?: boolean;
  tone?: "default" | "danger";
}

const ROW_CLASS = "flex min-h-[50px] w-full items-center gap-3 px-4 py-2 text-start";

export function RowText({
  label,
  description,
  icon,
  tone = "default",
}: Pick<SettingsRowProps, "label" | "description" | "icon" | "tone">) {
  return (
    <>
      {icon && <span className="flex shrink-0 items-center text-muted">{icon}</span>}
      <span className={cn("min-w-0", description ? "flex-[1_1_10rem]" : "flex-[1_1_5rem]")}>
        <span className={cn("block text-[15px]", tone === "danger" ? "font-bold text-error" : "font-medium text-main")}>
          {label}
        </span>
        {description && (
          <span className="mt-0.5 block text-[13px] leading-snug text-muted wrap-break-word">{description}</span>
        )}
      </span>
    </>
  );
}

export function SettingsRow({
  label,
  description,
  icon,
  children,
  onClick,
  expanded,
  disabled,
  tone,
}: SettingsRowProps) {
  // A value that leaves the label no room takes a line of its own.
  const content = (
    <span className="flex min-w-0 flex-1 flex-wrap items-center gap-x-3 gap-y-2">
      <RowText label={label} description={description} icon={icon} tone={tone} />
      {children !== undefined && children !== null && children !== false && (
        <span className="ms-auto flex max-w-full items-center justify-end gap-2 text-[15px] text-muted">
          {children}
        </span>
      )}
    </span>
  );

  if (!onClick) return <div className={ROW_CLASS}>{content}</div>;

  return (
    <button
      type="button"
      aria-expanded={expanded}
      disabled={disabled}
      onClick={onClick}
      className={cn(
        ROW_CLASS,
        "transition-colors can-hover:bg-surface-2/60 active:bg-surface-2 disabled:opacity-50 focus-visible:-outline-offset-2",
      )}
    >
      {content}
      <ChevronRight
        aria-hidden
        size={18}
        className={cn("shrink-0 text-light transition-transform", expanded ? "rotate-90" : "rtl:-scale-x-100")}
      />
    </button>
  );
}
