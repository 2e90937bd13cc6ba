import { RefreshCw } from "lucide-react";
import type { ReactNode } from "react";
import { tr } from "@/i18n";
import { ErrorRetry } from "../kit/ErrorRetry";
import { POSButton } from "../kit/POSButton";
import { LoadingScreen } from "./LoadingScreen";
import { loadFailureText } from "./loadFailureText";
import type { Loaded } from "./useLoaded";

interface LoadedListProps<T> {
  of: Pick<Loaded<readonly T[]>, "value" | "error" | "isLoading" | "reload">;
  /** Said only of a list that was read and has nothing in it. */
  empty: ReactNode;
  /** What could not be read, in place of "Erreur de chargement". */
  failure?: string;
  /** Holds its place until it is there. */
  loading?: ReactNode;
  children: (entries: readonly T[]) => ReactNode;
}

/** A list from the server: on its way, not readable, empty or there. An old list stays, and says that it is old. */
export function LoadedList<T>({
  of: { value, error, isLoading, reload },
  empty,
  failure,
  loading = <LoadingScreen />,
  children,
}: LoadedListProps<T>) {
  if (value === undefined) {
    return error ? <ErrorRetry message={loadFailureText(error, failure)} onRetry={reload} /> : loading;
  }

  return (
    <>
      {Boolean(error) && (
        <div
          role="alert"
          className="mb-3 flex flex-wrap items-center justify-between gap-2 rounded-md bg-warning-solid/15 px-3 py-2 text-sm font-semibold text-warning"
        >
          {tr("Cette liste n'est peut-être plus à jour : le serveur ne répond pas.")}
          <POSButton variant="secondary" disabled={isLoading} onClick={reload}>
            <RefreshCw aria-hidden size={16} />
            {tr("Reessayer")}
          </POSButton>
        </div>
      )}
      {value.length === 0 ? empty : children(value)}
    </>
  );
}
