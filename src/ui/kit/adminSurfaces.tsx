import type { ComponentPropsWithRef } from "react";
import { cn } from "./cn";
import { SegmentButton, type SegmentButtonProps } from "./SegmentedControl";

export { EmptyState as AdminEmptyState } from "./EmptyState";
export { SegmentedControl as AdminSegmentedControl } from "./SegmentedControl";

export const AdminToolbar = ({ className, ...rest }: ComponentPropsWithRef<"div">) => (
  <div className={cn("flex flex-wrap items-center gap-2", className)} {...rest} />
);

export const AdminSegmentButton = ({ className, ...rest }: SegmentButtonProps) => (
  <SegmentButton className={cn(rest.active && "shadow-raised", className)} {...rest} />
);
