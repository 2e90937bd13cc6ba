export interface DeliveryAddressDialogProps {
  onConfirm: () => void;
  onCancel: () => void;
}

export function DeliveryAddressDialog(_props: DeliveryAddressDialogProps) {
  return null;
}
