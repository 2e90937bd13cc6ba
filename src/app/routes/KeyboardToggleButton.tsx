import { Keyboard } from "lucide-react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { virtualKeyboardStore } from "@/ui/keyboard";
import { cn } from "@/ui/kit";
import { floatingPlaceStore } from "@/ui/page/floatingPlace";
import { usePageMark } from "@/ui/page/usePageMark";

/**
 * Brings up the till's own keyboard, also for the fields of a dialog. A screen with buttons in that corner keeps it
 * away with `useFloatingPlace`.
 */
export function KeyboardToggleButton() {
  const { visible, hasField } = useStore(virtualKeyboardStore);
  const wanted = useStore(deviceSettingsStore, (state) => state.showKeyboardButton);
  const place = useStore(floatingPlaceStore, ({ places }) => places.at(-1));
  const isOverDialog = useStore(floatingPlaceStore, ({ places }) => places.some(({ coversPage }) => coversPage));
  // Without a field there is no use for the keyboard, and on a phone the button would lie on those of a dialog.
  const isShown = wanted && !visible && hasField && !place?.isFull;
  usePageMark("keyboard-button", isShown);
  // Its place stays while a dialog is open: nothing moves under the dialog.
  usePageMark("keyboard-corner", wanted && !visible);
  if (!isShown) return null;

  const label = tr("Afficher le clavier a l'ecran");

  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      onClick={virtualKeyboardStore.getState().toggle}
      // The field being typed into keeps the focus.
      onPointerDown={(event) => event.preventDefault()}
      onMouseDown={(event) => event.preventDefault()}
      style={{
        insetInlineEnd: `calc(${place?.end ?? "0px"} + 16px)`,
        bottom: isOverDialog
          ? `calc(${place?.bottom ?? "0px"} + env(safe-area-inset-bottom, 0px) + 16px)`
          : "var(--floating-bottom)",
      }}
      className={cn(
        "caisse-floating caisse-keyboard-button focus-halo fixed z-105 flex size-(--floating-size) items-center justify-center rounded-full border border-border bg-surface text-muted shadow-float transition-colors can-hover:text-main active:bg-surface-2",
        // A phone held sideways is filled by the dialog, and has a keyboard of its own.
        isOverDialog && "sideways:hidden",
      )}
    >
      <Keyboard aria-hidden size={22} />
    </button>
  );
}
