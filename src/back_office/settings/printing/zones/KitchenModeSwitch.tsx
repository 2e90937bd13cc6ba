import { Check } from "lucide-react";
import { tr } from "@/i18n";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { pluralCount } from "../model/zoneEntries";
import { usePrinting } from "../printingContext";

export function KitchenModeSwitch({ zoneCount }: { zoneCount: number }) {
  const { mode, setMode } = usePrinting();
  const outputs = mode === "simple" ? tr("1 sortie") : pluralCount(zoneCount, tr("poste"), tr("postes"));
  const chosen = <Check role="img" aria-label={tr("Mode choisi")} size={20} className="text-action-text" />;

  return (
    <SettingsSection
      title={`${tr("Organisation cuisine")} · ${outputs}`}
      footer={tr("Choisis comment les bons de production doivent sortir.")}
    >
      <SettingsRow
        label={tr("Une imprimante cuisine")}
        description={tr("Tous les bons sortent au meme endroit.")}
        onClick={() => setMode("simple")}
      >
        {mode === "simple" && chosen}
      </SettingsRow>
      <SettingsRow
        label={tr("Plusieurs postes")}
        description={tr("Bar, cuisine chaude, desserts, etc.")}
        onClick={() => setMode("advanced")}
      >
        {mode === "advanced" && chosen}
      </SettingsRow>
    </SettingsSection>
  );
}
