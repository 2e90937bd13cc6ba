import { StickyNote } from "lucide-react";

/** What a customer has said of one dish: whoever cooks it reads it here. */
export const DishNote = ({ note }: { note: string }) => (
  <span className="mt-0.5 flex items-start gap-1.5 text-sm font-semibold wrap-anywhere text-warning">
    <StickyNote aria-hidden size={14} className="mt-0.5 shrink-0" />
    {note}
  </span>
);
