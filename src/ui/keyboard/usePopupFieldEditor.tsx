import {
  type KeyboardEvent,
  type ReactElement,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { tr } from "@/i18n";
import { useEscapeKey } from "../dialogs/useEscapeKey";
import { POSButton } from "../kit/POSButton";
import { type PopupFieldSnapshot, snapshotField, type TextField, writeFieldValue } from "./fields";
import { watchFieldTaps } from "./fieldTaps";

const FOCUS_DELAY_MS = 30;
const CARET_TYPES = new Set(["text", "search", "url", "tel"]);

/**
 * Its copy takes the focus from a field, or keeps it from getting any. Many fields save when they are left: they must
 * hear of that once, when the copy has given them what was typed. Returns what tells them.
 */
function holdLeaving(field: TextField): () => void {
  const hold = (event: FocusEvent) => event.target === field && event.stopPropagation();
  window.addEventListener("focusout", hold, true);

  return () => {
    window.removeEventListener("focusout", hold, true);
    if (field === document.activeElement) field.blur();
    else field.dispatchEvent(new FocusEvent("focusout", { bubbles: true }));
  };
}

/**
 * On tablets and phones the system's keyboard covers the lower half of the page. A tap on a text field opens a
 * copy of it at the top of the screen, and what is typed there goes into the real one.
 */
export function usePopupFieldEditor(): ReactElement | null {
  const target = useRef<TextField | null>(null);
  const leave = useRef<() => void>(undefined);
  const [snapshot, setSnapshot] = useState<PopupFieldSnapshot | null>(null);

  useEffect(
    () =>
      watchFieldTaps((field) => {
        target.current = field;
        leave.current?.();
        leave.current = holdLeaving(field);
        setSnapshot(snapshotField(field));
      }),
    [],
  );

  const change = useCallback((value: string) => {
    setSnapshot((current) => current && { ...current, value });
    if (target.current?.isConnected) writeFieldValue(target.current, value);
  }, []);

  const close = useCallback(() => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    leave.current?.();
    leave.current = undefined;
    target.current = null;
    setSnapshot(null);
  }, []);

  // Another window may lock the till: whoever comes next would read it over the lock, and type into it.
  useLayoutEffect(() => staffLockStore.subscribe(({ locked }) => locked && target.current && close()), [close]);

  return snapshot && <FieldEditor key={snapshot.id} snapshot={snapshot} onChange={change} onClose={close} />;
}

interface FieldEditorProps {
  snapshot: PopupFieldSnapshot;
  onChange: (value: string) => void;
  onClose: () => void;
}

const FIELD_CLASS =
  "w-full rounded-md border-2 border-action-text bg-background px-4 text-xl text-main outline-none placeholder:text-muted focus:ring-4 focus:ring-action/20";

function FieldEditor({ snapshot, onChange, onClose }: FieldEditorProps) {
  useEscapeKey(onClose);
  const field = useRef<TextField>(null);
  const { inputType, multiline, isReplaced } = snapshot;
  // Some tablets bring up their keyboard only for a field that gets the focus by the touch itself, and not a moment
  // later. What else comes of that touch may take the focus away again.
  useLayoutEffect(() => {
    const enter = () => {
      const element = field.current;
      if (!element || element === document.activeElement) return;
      element.focus({ preventScroll: true });
      if (isReplaced) element.select();
      else if (!multiline && CARET_TYPES.has(inputType))
        element.setSelectionRange(element.value.length, element.value.length);
    };

    enter();
    const timer = setTimeout(enter, FOCUS_DELAY_MS);
    return () => clearTimeout(timer);
  }, [inputType, multiline, isReplaced]);

  const shared = {
    "data-keyboard-editor": "true",
    "aria-label": snapshot.label,
    value: snapshot.value,
    placeholder: snapshot.placeholder,
    inputMode: snapshot.inputMode as "text" | undefined,
    maxLength: snapshot.maxLength,
    autoComplete: "off",
    onChange: (event: { target: { value: string } }) => onChange(event.target.value),
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Enter") return;
    event.preventDefault();
    onClose();
  };

  return createPortal(
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- the keyboard closes it too
    <div
      className="fixed inset-x-0 top-0 bottom-[calc(var(--covered-bottom)+env(safe-area-inset-bottom,0px))] z-100 bg-black/50 p-3 pt-[calc(env(safe-area-inset-top,0px)+12px)] animate-fade-in"
      onPointerDown={(event) => {
        if (event.target === event.currentTarget) onClose();
      }}
      // The tap that opened the editor still sends a mouse press, which would take the focus away from it.
      onMouseDown={(event) => {
        if (event.target === event.currentTarget) event.preventDefault();
      }}
    >
      <div
        role="dialog"
        aria-label={snapshot.label}
        className="mx-auto w-full max-w-2xl rounded-lg border border-border bg-surface p-4 shadow-float"
      >
        <div className="mb-3 flex items-center justify-between gap-3">
          <p className="min-w-0 truncate font-display text-base font-semibold text-main">{snapshot.label}</p>
          <POSButton onClick={onClose}>{tr("Terminer")}</POSButton>
        </div>
        {multiline ? (
          <textarea
            ref={field as RefObject<HTMLTextAreaElement | null>}
            rows={4}
            className={`${FIELD_CLASS} resize-none py-3`}
            {...shared}
          />
        ) : (
          <input
            ref={field as RefObject<HTMLInputElement | null>}
            type={inputType}
            min={snapshot.min}
            max={snapshot.max}
            step={snapshot.step}
            onKeyDown={onKeyDown}
            className={`${FIELD_CLASS} h-14`}
            {...shared}
          />
        )}
      </div>
    </div>,
    document.body,
  );
}
