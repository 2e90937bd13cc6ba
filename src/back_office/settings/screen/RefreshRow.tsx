import { RefreshCw } from "lucide-react";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { SettingsRow } from "@/ui/settings";

/** Reads again what a section shows. */
export const RefreshRow = ({ isLoading, onRefresh }: { isLoading: boolean; onRefresh: () => void }) => (
  <SettingsRow
    label={isLoading ? tr("Actualisation...") : tr("Actualiser")}
    icon={<RefreshCw aria-hidden size={18} className={cn(isLoading && "animate-spin motion-reduce:animate-none")} />}
    disabled={isLoading}
    onClick={onRefresh}
  />
);
