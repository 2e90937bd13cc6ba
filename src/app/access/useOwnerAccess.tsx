import { type ReactElement, useCallback, useState } from "react";
import { isOwnerAccessLocked } from "@/core/access/ownerAccess";
import { LazyDialog } from "@/ui/dialogs";
import { FRAME_PARTS } from "../layout/pages";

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
    <LazyDialog
      component={FRAME_PARTS.ownerCode}
      title={request.title}
      onClose={() => setRequest(null)}
      props={{
        title: request.title,
        description: request.description,
        onSuccess: () => {
          setRequest(null);
          request.action();
        },
      }}
    />
  );

  return { requestOwnerAccess, ownerAccessModal };
}
