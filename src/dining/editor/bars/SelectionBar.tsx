import { Copy, Trash2 } from "lucide-react";
import { tr } from "@/i18n";
import { BarButton, EditBar } from "./controls";

export interface SelectionBarProps {
  count: number;
  hasSession: boolean;
  onDuplicate: () => void;
  onRemove: () => void;
  onClose: () => void;
}

export const SelectionBar = ({ count, hasSession, onDuplicate, onRemove, onClose }: SelectionBarProps) => (
  <EditBar label={`${count} ${tr("elements selectionnes")}`} onClose={onClose}>
    <BarButton
      title={tr("Dupliquer la selection (Ctrl+D)")}
      label={tr("Dupliquer")}
      icon={<Copy aria-hidden size={18} />}
      onClick={onDuplicate}
    />
    <BarButton
      title={hasSession ? tr("Fermez les sessions avant de supprimer") : tr("Supprimer la selection")}
      label={tr("Supprimer")}
      icon={<Trash2 aria-hidden size={18} />}
      isDanger
      disabled={hasSession}
      onClick={onRemove}
    />
  </EditBar>
);
