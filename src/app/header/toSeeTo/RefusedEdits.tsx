import { RotateCcw, Trash2 } from "lucide-react";
import { useState } from "react";
import { retryKeptMutations } from "@/core/adminQueue/adminReplay";
import { type KeptMutation, keptMutationsStore } from "@/core/adminQueue/keptMutations";
import { reportError } from "@/core/errors/reportError";
import { dateLocale, tr } from "@/i18n";
import { useConfirm } from "@/ui/dialogs";
import { ds, POSButton } from "@/ui/kit";
import { describeRefusedEdit } from "./refusedEditLabels";
import { ToSeeToSection } from "./ToSeeToSection";

interface RefusedEditProps {
  edit: KeptMutation;
  isBusy: boolean;
  onRetry: () => void;
  onDiscard: () => void;
}

function RefusedEdit({ edit, isBusy, onRetry, onDiscard }: RefusedEditProps) {
  const { title, detail } = describeRefusedEdit(edit);
  const madeAt = new Date(edit.createdAt).toLocaleString(dateLocale(), {
    day: "2-digit",
    month: "2-digit",
    hour: "2-digit",
    minute: "2-digit",
  });

  return (
    <li className="flex items-center gap-2 py-3">
      <div className="min-w-0 flex-1">
        <p className="font-semibold text-main">{title}</p>
        {detail && <p className="text-sm break-words text-main">{detail}</p>}
        <p className="text-sm text-muted">{madeAt}</p>
        <p className="text-sm text-error">{edit.refusal.reason}</p>
      </div>
      <button
        type="button"
        disabled={isBusy}
        onClick={onRetry}
        title={tr("Renvoyer")}
        aria-label={`${tr("Renvoyer")} — ${title} ${detail ?? ""}`}
        className={ds.iconButton}
      >
        <RotateCcw aria-hidden size={20} />
      </button>
      <button
        type="button"
        disabled={isBusy}
        onClick={onDiscard}
        title={tr("Supprimer")}
        aria-label={`${tr("Supprimer")} — ${title} ${detail ?? ""}`}
        className={ds.iconButton}
      >
        <Trash2 aria-hidden size={20} />
      </button>
    </li>
  );
}

/** The back-office edits that the server refused, and why. */
export function RefusedEdits({ kept }: { kept: readonly KeptMutation[] }) {
  const [isBusy, setIsBusy] = useState(false);
  const { confirm, dialog } = useConfirm();

  const retry = async (edits: readonly KeptMutation[]) => {
    setIsBusy(true);

    try {
      await retryKeptMutations(edits.map(({ id }) => id));
    } catch (error) {
      reportError("RefusedEdits:retry", error);
    } finally {
      setIsBusy(false);
    }
  };

  const discard = async (edit: KeptMutation) => {
    const isSure = await confirm(
      tr("Supprimer cette modification ?"),
      tr("Elle ne sera jamais envoyée au serveur."),
      "danger",
    );

    if (isSure) await keptMutationsStore.getState().discard(edit.id);
  };

  // What the server may have already is sent again one by one, by somebody who has looked.
  const refused = kept.filter(({ refusal }) => !refusal.mayBeDone);

  return (
    <ToSeeToSection
      title={tr("Modifications refusées")}
      hint={
        refused.length > 0 &&
        tr("Le serveur a refusé ces modifications faites hors-ligne. Elles sont conservées sur cette caisse.")
      }
      action={
        <POSButton disabled={isBusy || refused.length === 0} onClick={() => void retry(refused)}>
          <RotateCcw aria-hidden size={18} />
          {tr("Tout renvoyer")}
        </POSButton>
      }
    >
      {kept.map((edit) => (
        <RefusedEdit
          key={edit.id}
          edit={edit}
          isBusy={isBusy}
          onRetry={() => void retry([edit])}
          onDiscard={() => void discard(edit)}
        />
      ))}
      {dialog}
    </ToSeeToSection>
  );
}
