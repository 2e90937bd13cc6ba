import { type ReactElement, useCallback, useState } from "react";
import { isOwnerAccessLocked } from "@/core/access/ownerAccess";
import { OwnerPinDialog } from "./OwnerPinDialog";
import { giveOwnerCode, wrongOwnerCode } from "./ownerCode";

interface OwnerRequest {
  action: () => void;
  title: string;
  description: string;
}

type RequestOwnerAccess = (action: () => void, title: string, description: string) => void;

/**
 * Puts the owner's code in front of an action, where there is one. The screen places `ownerAccessModal` in its view.
 */
export function useOwnerAccess(): { requestOwnerAccess: RequestOwnerAccess; ownerAccessModal: ReactElement | null } {
  const [request, setRequest] = useState<OwnerRequest | null>(null);
  const requestOwnerAccess = useCallback<RequestOwnerAccess>((action, title, description) => {
    if (isOwnerAccessLocked()) setRequest({ action, title, description });
    else action();
  }, []);
  const ownerAccessModal = request && (
    <OwnerPinDialog
      title={request.title}
      description={request.description}
      minDigits={4}
      maxDigits={4}
      errorText={wrongOwnerCode()}
      verify={giveOwnerCode}
      onSuccess={() => {
        setRequest(null);
        request.action();
      }}
      onCancel={() => setRequest(null)}
    />
  );

  return { requestOwnerAccess, ownerAccessModal };
}
