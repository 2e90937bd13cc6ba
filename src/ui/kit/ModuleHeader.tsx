import type { ReactNode } from "react";
import { cn } from "./cn";
import { ModuleSettingsLink, type ModuleSettingsSection } from "./ModuleSettingsLink";
import { ModuleTabs, type ModuleTabsProps } from "./ModuleTabs";
import { ds } from "./tokens";

interface ModuleHeaderProps<Id extends string> extends ModuleTabsProps<Id> {
  title: string;
  /** Stands small beside the title. */
  note?: ReactNode;
  settings?: ModuleSettingsSection;
  /** Before the title, such as the way back. */
  leading?: ReactNode;
  actions?: ReactNode;
}

/** So many tabs have room beside the title of a tablet's page, in every language. */
const FEW_TABS = 6;

/**
 * The head of a page that is all tabs: its name, the tabs, and the way to its settings. It takes one line where it can:
 * the rest of the screen is for what people came for.
 */
export function ModuleHeader<Id extends string>({
  title,
  note,
  settings,
  leading,
  actions,
  className,
  ...tabs
}: ModuleHeaderProps<Id>) {
  const isOneLine = tabs.tabs.length <= FEW_TABS;
  const line = (
    <ModuleTabs
      aria-label={title}
      {...tabs}
      // The first one's word stands under the title, not its edge.
      className={cn(
        "-mx-3 shrink-0 basis-[calc(100%+1.5rem)]",
        isOneLine && "order-last lg:order-none lg:mx-0 lg:shrink lg:flex-1 lg:basis-0 lg:self-end",
      )}
    />
  );

  return (
    <header
      className={cn(
        "flex shrink-0 flex-wrap items-center gap-x-3 border-b border-border bg-surface px-4 pt-1 md:px-6",
        isOneLine && "lg:flex-nowrap lg:pt-0",
        className,
      )}
    >
      {leading}
      <div className={cn("flex min-h-11 min-w-0 flex-1 items-baseline gap-x-2 py-2", isOneLine && "lg:flex-none")}>
        <h1 className={ds.text.pageTitle}>{title}</h1>
        {note && <p className="min-w-0 truncate text-[13px] text-muted tabular-nums">{note}</p>}
      </div>
      {isOneLine && line}
      {actions}
      {settings && <ModuleSettingsLink section={settings} />}
      {!isOneLine && line}
    </header>
  );
}
