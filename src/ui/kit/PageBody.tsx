import type { ComponentPropsWithRef } from "react";
import { cn } from "./cn";

/** What stands under a page's head. It scrolls, and begins at the same place on every page. */
export const PageBody = ({ className, ...rest }: ComponentPropsWithRef<"div">) => (
  <div
    className={cn(
      "relative flex min-h-0 min-w-0 flex-1 flex-col gap-2 overflow-y-auto overscroll-contain px-4 pt-2 pb-24 *:shrink-0 md:px-6 md:pt-3",
      className,
    )}
    {...rest}
  />
);
