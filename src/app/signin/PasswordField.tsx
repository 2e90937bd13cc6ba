import { Eye, EyeOff } from "lucide-react";
import { useState } from "react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { FIELD } from "./fieldStyle";

export interface PasswordFieldProps {
  id: string;
  value: string;
  onChange: (value: string) => void;
  autoFocus: boolean;
}

export function PasswordField({ id, value, onChange, autoFocus }: PasswordFieldProps) {
  const [isShown, setShown] = useState(false);
  const Icon = isShown ? EyeOff : Eye;

  return (
    <div className="relative">
      <input
        id={id}
        type={isShown ? "text" : "password"}
        required
        autoFocus={autoFocus}
        autoComplete="current-password"
        placeholder="••••••••"
        value={value}
        onChange={(event) => onChange(event.target.value)}
        className={cn(FIELD, "pe-13 placeholder:opacity-50")}
      />
      <button
        type="button"
        aria-label={isShown ? tr("Masquer le mot de passe") : tr("Afficher le mot de passe")}
        // The field keeps the focus, and the on-screen keyboard with it.
        onPointerDown={(event) => event.preventDefault()}
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => setShown(!isShown)}
        className={cn(ds.iconButton, "absolute end-0.5 top-0.5")}
      >
        <Icon aria-hidden size={20} />
      </button>
    </div>
  );
}
