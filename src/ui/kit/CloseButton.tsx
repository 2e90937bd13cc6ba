import { X } from "lucide-react";
import { tr } from "@/i18n";
import { cn } from "./cn";
import { ds } from "./tokens";

interface CloseButtonProps {
  /** What it says, where "close" alone is too little. */
  label?: string;
  disabled?: boolean | undefined;
  onClick: () => void;
  className?: string;
}

/** Closes the dialog or panel that it stands in. "Back" of a phone presses it too: with edits it has to ask first. */
export const CloseButton = ({ label = tr("Fermer"), className, ...button }: CloseButtonProps) => (
  <button type="button" data-back aria-label={label} title={label} className={cn(ds.iconButton, className)} {...button}>
    <X aria-hidden size={20} />
  </button>
);
