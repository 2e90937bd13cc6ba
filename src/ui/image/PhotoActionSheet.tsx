import { Crop, ImageUp, LoaderCircle, Trash2 } from "lucide-react";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame } from "../dialogs/DialogFrame";
import { CloseButton } from "../kit/CloseButton";
import { POSButton } from "../kit/POSButton";
import { ds } from "../kit/tokens";

export interface PhotoActionSheetProps {
  busy: boolean;
  onClose: () => void;
  onCrop: () => void;
  onReplace: () => void;
  onRemove: () => void;
}

export function PhotoActionSheet({ busy, onClose, onCrop, onReplace, onRemove }: PhotoActionSheetProps) {
  return (
    <DialogFrame
      label={tr("Photo de l'article")}
      maxWidth="max-w-sm"
      onDismiss={onClose}
      layerClassName="z-75 bg-black/50"
    >
      <DialogBody>
        <div className="mb-4 flex items-start gap-3">
          <div className="min-w-0 flex-1">
            <h2 className={ds.text.dialogTitle}>{tr("Photo de l'article")}</h2>
            <p className="text-sm text-muted">{tr("Choisis quoi faire avec cette photo.")}</p>
          </div>
          <CloseButton onClick={onClose} className="-me-2 -mt-2" />
        </div>
        <div className="flex flex-col gap-2">
          <POSButton disabled={busy} onClick={onCrop}>
            {busy ? <LoaderCircle aria-hidden size={18} className="animate-spin" /> : <Crop aria-hidden size={18} />}
            {tr("Modifier le cadrage")}
          </POSButton>
          <POSButton variant="secondary" disabled={busy} onClick={onReplace}>
            <ImageUp aria-hidden size={18} />
            {tr("Remplacer la photo")}
          </POSButton>
          <POSButton
            variant="ghost"
            disabled={busy}
            onClick={onRemove}
            className="bg-error/10 text-error can-hover:bg-error/15 can-hover:text-error active:bg-error/15"
          >
            <Trash2 aria-hidden size={18} />
            {tr("Supprimer la photo")}
          </POSButton>
        </div>
      </DialogBody>
    </DialogFrame>
  );
}
