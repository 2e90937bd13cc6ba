import { useEffect } from "react";
import { isBusyElsewhere } from "./keyboard";

export interface EditorShortcuts {
  hasSelection: boolean;
  isDrawingWall: boolean;
  onRemove: () => void;
  onDuplicate: () => void;
  onUndo: () => void;
  onRedo: () => void;
}

/** The keys of the editor, for as long as it is open. */
export function useFloorEditorShortcuts({
  hasSelection,
  isDrawingWall,
  onRemove,
  onDuplicate,
  onUndo,
  onRedo,
}: EditorShortcuts): void {
  useEffect(() => {
    const actionOf = ({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): (() => void) | undefined => {
      if (key === "Delete" || key === "Backspace") return hasSelection && !isDrawingWall ? onRemove : undefined;
      if (!ctrlKey && !metaKey) return undefined;

      switch (key.toLowerCase()) {
        case "z":
          return shiftKey ? onRedo : onUndo;
        case "y":
          return onRedo;
        case "d":
          return hasSelection ? onDuplicate : undefined;
        default:
          return undefined;
      }
    };

    const onKeyDown = (event: KeyboardEvent) => {
      const action = isBusyElsewhere() ? undefined : actionOf(event);
      if (!action) return;
      event.preventDefault();
      action();
    };

    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  });
}
