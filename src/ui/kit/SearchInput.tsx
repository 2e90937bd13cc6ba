import { Search, X } from "lucide-react";
import type { ComponentPropsWithRef } from "react";
import { tr } from "@/i18n";
import { cn } from "./cn";

export interface SearchInputProps extends Omit<
  ComponentPropsWithRef<"input">,
  "value" | "onChange" | "type" | "className"
> {
  value: string;
  onChange: (value: string) => void;
  onClear?: () => void;
  containerClassName?: string;
  className?: string;
  iconClassName?: string;
  clearButtonClassName?: string;
  iconSize?: number;
  clearIconSize?: number;
}

export function SearchInput({
  value,
  onChange,
  onClear,
  containerClassName,
  className,
  iconClassName,
  clearButtonClassName,
  iconSize = 14,
  clearIconSize = 14,
  ...rest
}: SearchInputProps) {
  const clearLabel = tr("Effacer la recherche");

  return (
    <div className={cn("relative", containerClassName)}>
      <Search
        aria-hidden
        size={iconSize}
        className={cn("pointer-events-none absolute start-3 top-1/2 -translate-y-1/2 text-muted", iconClassName)}
      />
      <input
        aria-label={rest["aria-labelledby"] ? undefined : rest.placeholder}
        {...rest}
        type="text"
        value={value}
        onChange={(event) => onChange(event.target.value)}
        className={cn(
          "h-11 w-full rounded-md border border-border bg-surface ps-9 pe-8 text-sm text-main outline-none transition-colors placeholder:text-muted focus:border-action-text focus:ring-2 focus:ring-action/15",
          className,
        )}
      />
      {value && onClear && (
        <button
          type="button"
          title={clearLabel}
          aria-label={clearLabel}
          onClick={onClear}
          className={cn(
            "touch-target focus-halo absolute end-2.5 top-1/2 flex size-7 -translate-y-1/2 items-center justify-center rounded-md text-muted transition-colors can-hover:bg-border can-hover:text-main",
            clearButtonClassName,
          )}
        >
          <X aria-hidden size={clearIconSize} />
        </button>
      )}
    </div>
  );
}
