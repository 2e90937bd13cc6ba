import type { ComponentPropsWithRef, ElementType } from "react";
import { cn } from "./cn";
import { ds } from "./tokens";

const PADDING = { none: "", sm: "p-3", md: ds.spacing.panel, lg: ds.spacing.panelLg } as const;
const OVERFLOW = { visible: "overflow-visible", hidden: "overflow-hidden", auto: "overflow-auto" } as const;

export interface PanelProps extends ComponentPropsWithRef<"div"> {
  as?: ElementType;
  padding?: keyof typeof PADDING;
  overflow?: keyof typeof OVERFLOW;
}

export function Panel({ as: Element = "div", padding = "md", overflow = "visible", className, ...rest }: PanelProps) {
  return <Element className={cn(ds.surface.panel, PADDING[padding], OVERFLOW[overflow], className)} {...rest} />;
}
