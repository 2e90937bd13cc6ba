import { tr } from "@/i18n";
import { DialogLayer, useFocusTrap } from "@/ui/dialogs";
import { useEscapeKey } from "@/ui/dialogs/useEscapeKey";
import { useFloatingPlace } from "@/ui/page/floatingPlace";
import { HOLD_DELAYS, holdMenuPlace } from "./hold";

export interface HoldMenuProps {
  /** Where the button stands on the screen. */
  button: DOMRect;
  /** Without a delay the line waits until somebody sends it. */
  onHold: (delayMinutes: number | null) => void;
  onClose: () => void;
}

const WIDTH = 224;
const EDGE = 8;
const GAP = 4;

function placeBeside(button: DOMRect) {
  const { clientWidth, clientHeight } = document.documentElement;
  const { opensUp, maxHeight } = holdMenuPlace(button, clientHeight);
  const left = Math.max(EDGE, Math.min(button.left, clientWidth - WIDTH - EDGE));

  return {
    opensUp,
    style: {
      left,
      width: WIDTH,
      maxHeight,
      ...(opensUp ? { bottom: clientHeight - button.top + GAP } : { top: button.bottom + GAP }),
    },
  };
}

/** When a held line goes to the kitchen. The manual entry and the short delays stand next to the button. */
export function HoldMenu({ button, onHold, onClose }: HoldMenuProps) {
  const trap = useFocusTrap();
  const { opensUp, style } = placeBeside(button);

  useEscapeKey(onClose);
  // Nothing is typed here, and in the corner the keyboard's button would lie on the one that pays.
  useFloatingPlace({ coversPage: true, isFull: true });

  const entry =
    "flex min-h-11 w-full items-center px-4 text-start text-base font-medium can-hover:bg-surface-2 active:bg-surface-2 focus-visible:-outline-offset-2";
  const delays = HOLD_DELAYS.map(({ minutes, label }) => (
    <button key={minutes} type="button" role="menuitem" onClick={() => onHold(minutes)} className={entry}>
      {`${tr("Dans")} ${tr(label)}`}
    </button>
  ));
  const manual = (
    <button key="manual" type="button" role="menuitem" onClick={() => onHold(null)} className={entry}>
      {tr("Plus tard (envoi manuel)")}
    </button>
  );
  const divider = <hr key="divider" className="border-border" />;

  return (
    <DialogLayer className="fixed inset-0 z-50" onDismiss={onClose}>
      <div
        ref={trap}
        role="menu"
        aria-label={tr("Envoyer plus tard")}
        style={style}
        className="absolute overflow-y-auto overscroll-contain rounded-lg border border-border bg-surface py-1 text-main shadow-float outline-none"
      >
        {opensUp ? [...delays.reverse(), divider, manual] : [manual, divider, ...delays]}
      </div>
    </DialogLayer>
  );
}
