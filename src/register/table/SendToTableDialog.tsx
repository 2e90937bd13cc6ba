export interface SendToTableDialogProps {
  onClose: () => void;
}

export function SendToTableDialog(_props: SendToTableDialogProps) {
  return null;
}
