import { type ReactNode, useState } from "react";
import { useNavigate } from "react-router";
import { isOwnerAccessLocked } from "@/core/access/ownerAccess";
import { tr } from "@/i18n";
import { LazyDialog } from "@/ui/dialogs";
import { usePageMark } from "@/ui/page/usePageMark";
import { FRAME_PARTS } from "../layout/pages";

/**
 * Shows its content once the owner's code has been given, where there is one. Whoever is in stays in until they leave.
 */
export function OwnerCodeGate({ children, title = tr("Code patron requis") }: { children: ReactNode; title?: string }) {
  const [isGranted, setGranted] = useState(() => !isOwnerAccessLocked());
  const navigate = useNavigate();
  usePageMark("gate", !isGranted);
  if (isGranted) return children;

  return (
    <LazyDialog
      component={FRAME_PARTS.ownerCode}
      title={title}
      onClose={() => void navigate("/")}
      props={{
        title,
        description: tr("Entrez le code patron a 4 chiffres pour acceder a cet espace."),
        onSuccess: () => setGranted(true),
      }}
    />
  );
}
