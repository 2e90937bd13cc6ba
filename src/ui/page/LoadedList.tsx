import type { ReactNode } from "react";
import { tr } from "@/i18n";
import { ErrorRetry } from "../kit/ErrorRetry";
import { LastSeenNotice } from "./LastSeenNotice";
import { loadFailureText } from "./loadFailureText";
import { LoadingScreen } from "./LoadingScreen";
import type { Loaded } from "./useLoaded";

interface LoadedListProps<T> {
  of: Pick<Loaded<readonly T[]>, "value" | "error" | "isLoading" | "reload"> & {
    /** The server did not answer, and the service gave what this till had seen last. */
    isLastSeen?: boolean | undefined;
  };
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
  of: { value, error, isLoading, reload, isLastSeen = false },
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
      {(Boolean(error) || isLastSeen) && (
        <div className="mb-3">
          <LastSeenNotice isLoading={isLoading} onRetry={reload}>
            {tr("Cette liste n'est peut-être plus à jour : le serveur ne répond pas.")}
          </LastSeenNotice>
        </div>
      )}
      {value.length === 0 ? empty : children(value)}
    </>
  );
}
