import { useRef, useState } from "react";
import { getDuplicateNameConflict } from "@/back_office/shared/catalogue/duplicateName";
import { createOptionItem } from "@/back_office/shared/catalogue/optionGroups";
import type { ConfirmChoice } from "@/back_office/shared/useAdminConfirm";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";

export type NewOption = Parameters<typeof createOptionItem>[1];

/** Adds an option to the group, one at a time. Where one of that name is there already, people say what they meant. */
export function useAddOption(groupId: string, confirmChoice: ConfirmChoice, onReload: () => Promise<void>) {
  const [isAdding, setAdding] = useState(false);
  const isRunning = useRef(false);

  const create = async (option: NewOption, success: string): Promise<boolean> => {
    try {
      await createOptionItem(groupId, option);
      toast(success, "success");
      return true;
    } catch (error) {
      const conflict = option.force ? null : getDuplicateNameConflict(error);

      if (!conflict) {
        toast(tr("Erreur"), "error");
        return false;
      }

      const question = tr('Un item "{{p0}}" existe déjà dans ce groupe. Que voulez-vous faire ?', {
        p0: conflict.name,
      });
      const choice = await confirmChoice(
        tr("Item déjà existant"),
        question,
        tr("Fusionner sur l'existant"),
        tr("Créer quand même un doublon"),
      );

      if (choice === "secondary")
        return create({ ...option, force: true }, tr("{{p0}} (doublon volontaire)", { p0: success }));

      if (choice === "primary") toast(tr('"{{p0}}" existant conservé, rien à créer', { p0: conflict.name }), "info");
      return choice === "primary";
    }
  };

  /** Gives back whether it is done. */
  const add = async (option: NewOption, success: string): Promise<boolean> => {
    if (isRunning.current) return false;
    isRunning.current = true;
    setAdding(true);

    try {
      const isDone = await create(option, success);
      if (isDone) await onReload();
      return isDone;
    } finally {
      isRunning.current = false;
      setAdding(false);
    }
  };

  return { isAdding, add };
}
