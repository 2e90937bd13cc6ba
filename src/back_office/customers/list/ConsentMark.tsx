import { ShieldAlert, ShieldCheck } from "lucide-react";
import { customerTranslate } from "@/customers/i18n";

export function ConsentMark({ isGiven }: { isGiven: boolean }) {
  const label = isGiven ? customerTranslate("Consentement RGPD donne") : customerTranslate("Pas de consentement RGPD");
  const Icon = isGiven ? ShieldCheck : ShieldAlert;

  return (
    <span
      role="img"
      aria-label={label}
      title={label}
      className={isGiven ? "shrink-0 text-success" : "shrink-0 text-warning"}
    >
      <Icon aria-hidden size={16} />
    </span>
  );
}
