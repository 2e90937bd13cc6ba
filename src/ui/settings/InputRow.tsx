import type { ComponentPropsWithRef, ReactNode } from "react";
import { cn } from "../kit/cn";
import { SettingsRow } from "./SettingsRow";

export interface InputRowProps extends ComponentPropsWithRef<"input"> {
  label: string;
  description?: ReactNode;
  /** Without border or background until the pointer finds it. */
  plain?: boolean;
}

export function InputRow({ label, description, plain = false, className, ...rest }: InputRowProps) {
  return (
    <SettingsRow label={label} description={description}>
      <input
        aria-label={label}
        // Numbers and addresses would be read from their wrong end between Arabic labels.
        dir="auto"
        {...rest}
        className={cn(
          "h-11 w-44 max-w-full min-w-0 rounded-sm border px-3 text-end rtl:text-start text-[15px] text-main outline-none transition-colors placeholder:text-light focus:border-action-text focus:bg-background focus:ring-2 focus:ring-action/15 sm:w-60 supports-[field-sizing:content]:field-sizing-content supports-[field-sizing:content]:w-auto supports-[field-sizing:content]:min-w-44 supports-[field-sizing:content]:sm:min-w-60",
          plain ? "border-transparent bg-transparent can-hover:border-border" : "border-border bg-background",
          className,
        )}
      />
    </SettingsRow>
  );
}
