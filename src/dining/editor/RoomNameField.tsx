import { useRef } from "react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

/** A room's name, in place of its tab. Leaving it or Enter keeps what was typed, Escape does not. */
export function RoomNameField({ name, onDone }: { name: string; onDone: (name: string | null) => void }) {
  const isCancelled = useRef(false);

  return (
    <input
      autoFocus
      defaultValue={name}
      aria-label={tr("Nom de la salle")}
      maxLength={200}
      autoComplete="off"
      onKeyDown={(event) => {
        if (event.key === "Escape") isCancelled.current = true;
        if (event.key === "Escape" || event.key === "Enter") event.currentTarget.blur();
      }}
      onBlur={(event) => onDone(isCancelled.current ? null : event.currentTarget.value.trim() || null)}
      className={cn(ds.input, "w-40")}
    />
  );
}
