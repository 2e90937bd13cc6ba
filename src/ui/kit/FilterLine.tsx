import type { ComponentPropsWithRef } from "react";
import { cn } from "./cn";
import { fadeEnd, sidewaysLine } from "./sideways";

/** The filters over a list: one line on every screen, for the list is what people came for. */
export const FilterLine = ({ className, ...rest }: ComponentPropsWithRef<"div">) => (
  // The room around them is that of the focus ring.
  <div ref={fadeEnd} className={cn(sidewaysLine, "-m-1 gap-2 p-1 *:shrink-0", className)} {...rest} />
);
