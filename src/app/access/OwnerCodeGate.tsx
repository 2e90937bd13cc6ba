import { type ReactNode, useState } from "react";
import { useNavigate } from "react-router";
import { isOwnerAccessLocked } from "@/core/access/ownerAccess";
import { tr } from "@/i18n";
import { OwnerPinDialog } from "./OwnerPinDialog";
import { giveOwnerCode, wrongOwnerCode } from "./ownerCode";

/**
 * Shows its content once the owner's code has been given, where there is one. Whoever is in stays in until they leave.
 */
export function OwnerCodeGate({ children, title = tr("Code patron requis") }: { children: ReactNode; title?: string }) {
  const [isGranted, setGranted] = useState(() => !isOwnerAccessLocked());
  const navigate = useNavigate();
  if (isGranted) return children;

  return (
    <OwnerPinDialog
      title={title}
      description={tr("Entrez le code patron a 4 chiffres pour acceder a cet espace.")}
      minDigits={4}
      maxDigits={4}
      errorText={wrongOwnerCode()}
      verify={giveOwnerCode}
      onSuccess={() => setGranted(true)}
      onCancel={() => void navigate("/")}
    />
  );
}
