import { GraduationCap } from "lucide-react";
import { useStore } from "zustand";
import { trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { SettingsSection, SettingsToggleRow } from "@/ui/settings";

export function TrainingModeGroup() {
  const { isTraining, toggle } = useStore(trainingModeStore);

  return (
    <SettingsSection
      title={tr("Mode formation")}
      footer={tr("Pour former un nouvel employé : les commandes ne sont pas envoyees au serveur.")}
    >
      <SettingsToggleRow
        icon={<GraduationCap aria-hidden size={20} className={cn(isTraining && "text-warning")} />}
        label={tr("Mode formation")}
        description={tr("Les commandes ne sont pas envoyees au serveur")}
        checked={isTraining}
        onChange={toggle}
        {...(isTraining ? { className: "bg-warning-solid" } : {})}
      />
    </SettingsSection>
  );
}
