import { cn } from "./cn";
import { ModuleSettingsLink, type ModuleSettingsSection } from "./ModuleSettingsLink";
import { ModuleTabs, type ModuleTabsProps } from "./ModuleTabs";
import { ds } from "./tokens";

interface ModuleHeaderProps<Id extends string> extends Omit<ModuleTabsProps<Id>, "aria-label"> {
  title: string;
  settings: ModuleSettingsSection;
}

/** The head of a page that is all tabs: its name, the way to its settings, and the tabs. */
export const ModuleHeader = <Id extends string>({ title, settings, className, ...tabs }: ModuleHeaderProps<Id>) => (
  <header className={cn("shrink-0 border-b border-border bg-surface px-4 pt-3 md:px-6", className)}>
    <div className="flex items-center justify-between gap-3">
      <h1 className={ds.text.pageTitle}>{title}</h1>
      <ModuleSettingsLink section={settings} />
    </div>
    <ModuleTabs aria-label={title} className="mt-1" {...tabs} />
  </header>
);
