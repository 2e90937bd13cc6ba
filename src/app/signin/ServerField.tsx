import { ChevronDown } from "lucide-react";
import { absoluteApiUrl, PRODUCT_API_URL } from "@/core/session/serverUrl";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { FIELD } from "./fieldStyle";

export interface ServerFieldProps {
  isOpen: boolean;
  onToggle: () => void;
  value: string;
  onChange: (value: string) => void;
  onLeave: () => void;
  error: string | undefined;
}

/** For the restaurant whose server is not the usual one. Closed, it changes nothing. */
export function ServerField({ isOpen, onToggle, value, onChange, onLeave, error }: ServerFieldProps) {
  return (
    <div className="-my-2 flex flex-col">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className={cn(
          "flex min-h-11 items-center gap-1.5 self-start rounded-md pe-2 text-sm text-muted can-hover:text-main",
          ds.focusRing,
        )}
      >
        <ChevronDown aria-hidden size={16} className={cn("transition-transform", isOpen && "rotate-180")} />
        {tr("Paramètres avancés")}
      </button>
      {isOpen && (
        <div className="flex flex-col gap-2 pt-1 pb-3">
          <label htmlFor="login-server" className="text-sm font-medium text-main">
            {tr("Serveur API")}
          </label>
          <input
            id="login-server"
            type="text"
            inputMode="url"
            dir="ltr"
            autoCapitalize="none"
            spellCheck={false}
            aria-invalid={error !== undefined}
            aria-describedby="login-server-hint"
            placeholder={absoluteApiUrl(PRODUCT_API_URL)}
            value={value}
            onChange={(event) => onChange(event.target.value)}
            onBlur={onLeave}
            className={FIELD}
          />
          {error && (
            <p role="alert" className="text-sm text-error">
              {error}
            </p>
          )}
          <p id="login-server-hint" className="text-sm text-muted">
            {tr("À ne modifier qu'en cas de serveur personnalisé.")}
          </p>
        </div>
      )}
    </div>
  );
}
