import { useState } from "react";
import { tr } from "@/i18n";

/** Stored names are trimmed and never blank, a name that is being typed may be both: the zone must not go with it. */
export function ZoneNameField({ name, onChange }: { name: string; onChange: (name: string) => void }) {
  const [text, setText] = useState(name);

  return (
    <input
      aria-label={tr("Nom de la zone")}
      placeholder={tr("Cuisine chaud, Bar, Desserts...")}
      maxLength={100}
      autoFocus={text === tr("Nouveau poste")}
      data-suggested={tr("Nouveau poste")}
      value={text}
      onChange={(event) => {
        setText(event.target.value);
        if (event.target.value.trim()) onChange(event.target.value.trim());
      }}
      onBlur={() => setText(name)}
      className="-ms-2 h-11 w-full rounded-md border border-transparent bg-transparent px-2 font-display text-2xl font-bold text-main outline-none transition-colors placeholder:text-light focus:border-action-text focus:bg-surface can-hover:border-border"
    />
  );
}
