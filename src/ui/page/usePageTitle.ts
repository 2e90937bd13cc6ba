import { useEffect } from "react";

/** What the browser's tab, its history and a screen reader call the screen that is open. */
export function usePageTitle(name: string): void {
  useEffect(() => {
    document.title = `${name} · VARNO`;
  }, [name]);
}
