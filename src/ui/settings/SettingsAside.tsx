import { createContext, type ReactNode, use } from "react";
import { createPortal } from "react-dom";

/** The column beside the section. Null: the screen has none, or has not drawn it yet. */
export const SettingsAsideContext = createContext<HTMLElement | null>(null);

/** Stands beside the section where there is room for it, else where it is written. */
export function SettingsAside({ children }: { children: ReactNode }) {
  const column = use(SettingsAsideContext);
  return column ? createPortal(children, column) : children;
}
