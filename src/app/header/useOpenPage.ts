import { createPath, useLocation, useNavigate } from "react-router";

/**
 * Opens a page. The one that is open already gets no second place in the history: whoever saves there and is led back
 * would only come to it again.
 */
export function useOpenPage(): (path: string) => void {
  const navigate = useNavigate();
  const location = useLocation();
  return (path) => void navigate(path, { replace: createPath(location) === path });
}
