import { useNavigate } from "react-router";

/** The router numbers the pages of its history; an address that was just set past it has no number yet. */
export const pageNumber = (): number | null => {
  const { idx } = (window.history.state ?? {}) as { idx?: unknown };
  return typeof idx === "number" ? idx : null;
};

/**
 * Leads back to where the person came from. Before the first page of a window, which is there twice, there is none of
 * the till: then home.
 */
export function useBack(): () => void {
  const navigate = useNavigate();
  return () => void ((pageNumber() ?? 0) > 1 ? navigate(-1) : navigate("/", { replace: true }));
}
