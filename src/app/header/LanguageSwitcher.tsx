import { Check, ChevronDown } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { getLanguage, i18n, LANGUAGES, tr } from "@/i18n";
import { useEscapeKey } from "@/ui/dialogs/useEscapeKey";
import { chooseLanguage, cn, LanguageFlag } from "@/ui/kit";
import { headerButton } from "./headerStyles";

export function LanguageSwitcher() {
  const current = getLanguage(i18n.language);
  const button = useRef<HTMLButtonElement>(null);
  const [anchor, setAnchor] = useState<DOMRect | null>(null);

  const close = () => {
    setAnchor(null);
    button.current?.focus();
  };

  return (
    <>
      <button
        ref={button}
        type="button"
        aria-label={tr("Langue : {{p0}}", { p0: current.label })}
        aria-haspopup="listbox"
        aria-expanded={anchor !== null}
        onClick={() => setAnchor(anchor ? null : (button.current?.getBoundingClientRect() ?? null))}
        className={cn(headerButton, "gap-1 text-muted can-hover:bg-surface-2")}
      >
        <LanguageFlag code={current.code} />
        <ChevronDown aria-hidden size={14} className="max-sm:hidden" />
      </button>
      {anchor && (
        <LanguageList
          anchor={anchor}
          current={current.code}
          isButton={(target) => button.current?.contains(target) === true}
          onChoose={(code) => {
            close();
            chooseLanguage(code);
          }}
          onClose={() => setAnchor(null)}
          onEscape={close}
        />
      )}
    </>
  );
}

const LIST_WIDTH = 176;

interface LanguageListProps {
  anchor: DOMRect;
  current: string;
  isButton: (target: Node) => boolean;
  onChoose: (code: string) => void;
  onClose: () => void;
  onEscape: () => void;
}

/** Hangs on the page itself: the header's strip scrolls and would cut it off. */
function LanguageList({ anchor, current, isButton, onChoose, onClose, onEscape }: LanguageListProps) {
  useEscapeKey(onEscape);
  const list = useRef<HTMLDivElement>(null);
  const latest = useRef({ isButton, onClose });
  useEffect(() => {
    latest.current = { isButton, onClose };
  });
  useEffect(() => {
    list.current?.querySelector<HTMLElement>('[aria-selected="true"]')?.focus();

    const onPress = (event: Event) => {
      const target = event.target as Node;
      if (!list.current?.contains(target) && !latest.current.isButton(target)) latest.current.onClose();
    };

    const onResize = () => latest.current.onClose();
    document.addEventListener("mousedown", onPress);
    window.addEventListener("resize", onResize);

    return () => {
      document.removeEventListener("mousedown", onPress);
      window.removeEventListener("resize", onResize);
    };
  }, []);

  const onKeyDown = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (event.key === "Tab") onEscape();
    else if (step) {
      const options = [...(list.current?.children ?? [])] as HTMLElement[];
      options[(options.indexOf(event.target as HTMLElement) + step + options.length) % options.length]?.focus();
    } else return;
    event.preventDefault();
  };

  return createPortal(
    <div
      ref={list}
      role="listbox"
      tabIndex={-1}
      aria-label={tr("Langue")}
      onKeyDown={onKeyDown}
      className="fixed z-60 flex w-44 flex-col rounded-lg border border-border bg-surface p-1 shadow-float animate-scale-in"
      style={{
        top: anchor.bottom + 4,
        right: Math.min(Math.max(8, window.innerWidth - anchor.right), window.innerWidth - LIST_WIDTH - 8),
      }}
    >
      {LANGUAGES.map(({ code, label }) => (
        <button
          key={code}
          type="button"
          role="option"
          aria-selected={code === current}
          onClick={() => onChoose(code)}
          className={cn(
            "focus-halo flex h-11 items-center gap-3 rounded-md px-3 text-start text-sm font-medium text-main can-hover:bg-surface-2",
            code === current && "bg-action/10",
          )}
        >
          <LanguageFlag code={code} />
          <span className="flex-1">{label}</span>
          {code === current && <Check aria-hidden size={16} className="text-action-text" />}
        </button>
      ))}
    </div>,
    document.body,
  );
}
