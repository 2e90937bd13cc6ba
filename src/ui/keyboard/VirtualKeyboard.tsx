import { ArrowBigUp, ChevronDown, CornerDownLeft, Delete } from "lucide-react";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { eraseBackward, pressEnter, typeText } from "./fieldEdits";
import { planScrollIntoView, setVirtualKeyboardHeight } from "./keyboardInset";
import { KEYBOARD_ACCENT_KEYS, KEYBOARD_LETTER_ROWS, KEYBOARD_SYMBOL_ROWS } from "./keyLayouts";
import { useFieldWatch } from "./useFieldWatch";
import { isKeyboardShown, virtualKeyboardStore } from "./virtualKeyboardStore";

interface KeyProps {
  onPress: () => void;
  label?: string;
  pressed?: boolean;
  /** Changes with what the key does. */
  meaning?: boolean;
  className?: string;
  children: ReactNode;
}

function Key({ onPress, label, pressed, meaning, className, children }: KeyProps) {
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={pressed}
      data-meaning={meaning}
      // Typed as the finger comes down: of two thumbs, the one that came first may be the last to leave.
      onPointerDown={(event) => {
        if (event.button === 0) onPress();
      }}
      onClick={(event) => {
        if (event.detail === 0) onPress();
      }}
      className={cn(
        "flex h-11 min-w-0 flex-1 select-none items-center justify-center rounded-sm border border-border bg-surface text-xl text-main transition-colors [@media(min-height:900px)]:h-13 sideways:h-8 sideways:text-base active:bg-action active:text-action-foreground",
        pressed && "bg-action text-action-foreground",
        className,
      )}
    >
      {children}
    </button>
  );
}

/** Ten keys a row: a shorter row keeps their width, so that fingers find them. */
const TENTH = "flex-none w-[calc((100%-54px)/10)]";

/** A keyboard for touch screens on which the system brings up none. */
export function VirtualKeyboard() {
  useFieldWatch();
  const isShown = useStore(virtualKeyboardStore, isKeyboardShown);
  const [shift, setShift] = useState(false);
  const [symbols, setSymbols] = useState(false);
  const panel = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const element = panel.current;
    if (!isShown || !element) return;

    const measure = () => setVirtualKeyboardHeight(element.offsetHeight);
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    planScrollIntoView();

    return () => {
      observer.disconnect();
      setVirtualKeyboardHeight(0);
    };
  }, [isShown]);

  if (!isShown) return null;

  const letter = (key: string) => (shift && !symbols ? key.toLocaleUpperCase("fr") : key);
  const keyFor = (key: string, width?: string) => (
    <Key key={key} onPress={() => typeText(letter(key))} className={width}>
      {letter(key)}
    </Key>
  );

  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- it only keeps the focus in the field
    <div
      ref={panel}
      role="group"
      aria-label={tr("Clavier a l'ecran")}
      dir="ltr"
      data-taps="type"
      onPointerDown={(event) => event.preventDefault()}
      onMouseDown={(event) => event.preventDefault()}
      className="fixed inset-x-0 bottom-0 z-110 border-t border-border bg-surface-2 p-2 pb-[calc(env(safe-area-inset-bottom,0px)+8px)] shadow-float animate-sheet-in sideways:py-1"
    >
      <div className="mx-auto flex max-w-5xl flex-col gap-1.5 sideways:gap-1">
        <div className="flex gap-1.5">
          {KEYBOARD_ACCENT_KEYS.map((key) => keyFor(key))}
          <Key
            label={tr("Masquer le clavier")}
            onPress={() => virtualKeyboardStore.getState().setVisible(false)}
            className="bg-surface-2"
          >
            <ChevronDown aria-hidden size={22} />
          </Key>
        </div>
        {(symbols ? KEYBOARD_SYMBOL_ROWS : KEYBOARD_LETTER_ROWS).map((row) => (
          <div key={row[0]} className="flex justify-center gap-1.5">
            {row.map((key) => keyFor(key, TENTH))}
          </div>
        ))}
        <div className="flex gap-1.5">
          <Key label="Shift" pressed={shift} onPress={() => setShift(!shift)}>
            <ArrowBigUp aria-hidden size={22} />
          </Key>
          <Key
            meaning={symbols}
            onPress={() => setSymbols(!symbols)}
            className="text-base font-semibold whitespace-nowrap max-sm:text-sm"
          >
            {symbols ? "ABC" : "?123"}
          </Key>
          <Key label={tr("Espace")} onPress={() => typeText(" ")} className="flex-5 text-sm text-muted">
            {tr("Espace")}
          </Key>
          <Key label={tr("Effacer")} onPress={eraseBackward}>
            <Delete aria-hidden size={22} />
          </Key>
          <Key
            label={tr("Valider")}
            onPress={pressEnter}
            className="flex-2 border-transparent bg-action text-action-foreground"
          >
            <CornerDownLeft aria-hidden size={22} />
          </Key>
        </div>
      </div>
    </div>
  );
}
