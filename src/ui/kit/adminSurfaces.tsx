import type { ComponentPropsWithRef } from "react";
import { cn } from "./cn";
import { SegmentButton, type SegmentButtonProps } from "./SegmentedControl";
import { adminDs } from "./tokens";

export { EmptyState as AdminEmptyState } from "./EmptyState";
export { SegmentedControl as AdminSegmentedControl } from "./SegmentedControl";

export const AdminToolbar = ({ className, ...rest }: ComponentPropsWithRef<"div">) => (
  <div
    className={cn(
      adminDs.surface.toolbar,
      adminDs.spacing.toolbar,
      "flex flex-col gap-2.5 md:flex-row md:items-center",
      className,
    )}
    {...rest}
  />
);

export const AdminSegmentButton = ({ className, ...rest }: SegmentButtonProps) => (
  <SegmentButton className={cn(rest.active && "shadow-raised", className)} {...rest} />
);
