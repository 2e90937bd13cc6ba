import type { KeyboardEvent, ReactNode } from "react";
import { tr } from "@/i18n";
import { DialogFrame, useFocusTrap } from "@/ui/dialogs";
import { useFloatingPlace } from "@/ui/page/floatingPlace";
import { useMediaQuery } from "@/ui/page/useMediaQuery";

export type PanelVariant = "inline" | "drawer" | "modal";

interface PanelFrameProps {
  variant: PanelVariant;
  onClose: () => void;
  children: ReactNode;
}

/** Beside the caller's content, which stays usable. */
function InlineFrame({
  children,
  ...aside
}: {
  label: string;
  onKeyDown: (event: KeyboardEvent) => void;
  children: ReactNode;
}) {
  const trap = useFocusTrap<HTMLElement>({ focus: "beside" });
  // On a narrow screen it covers the whole page, and its keypad would lie under the floating buttons.
  useFloatingPlace({ end: "var(--order-panel-width)", isFull: useMediaQuery("(max-width: 1023px)") });

  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- Escape closes the panel
    <aside
      ref={trap}
      aria-label={aside.label}
      data-toasts="order"
      onKeyDown={aside.onKeyDown}
      className="flex h-full w-full flex-col border-s outline-none border-border bg-surface text-main lg:w-(--order-panel-width) lg:shrink-0"
    >
      {children}
    </aside>
  );
}

/** Where an order stands: beside the caller's content, at the edge of the screen, or in its middle. */
export function PanelFrame({ variant, onClose, children }: PanelFrameProps) {
  const label = tr("Details de la commande");

  const onKeyDown = (event: KeyboardEvent) => {
    // A dialog above the panel is its child, and closes for itself.
    if (event.key === "Escape" && event.target instanceof Node && event.currentTarget.contains(event.target)) onClose();
  };

  if (variant === "inline") {
    return (
      <InlineFrame label={label} onKeyDown={onKeyDown}>
        {children}
      </InlineFrame>
    );
  }

  const isDrawer = variant === "drawer";

  return (
    <DialogFrame
      label={label}
      maxWidth="max-w-lg"
      onDismiss={onClose}
      side={isDrawer ? "end" : undefined}
      className={isDrawer ? "" : "max-h-[90dvh]"}
      layerClassName={isDrawer ? "bg-black/20" : ""}
    >
      {children}
    </DialogFrame>
  );
}
