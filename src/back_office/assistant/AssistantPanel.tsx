/*
 * Draws the assistant's chat window: a header, the list of messages, and a form with a text field
 * and, where supported, a dictation button. Typed and dictated words end up in the same text
 * state, which send hands to useAssistantChat with the page label and then clears. Messages and
 * the loading flag come back from that hook; loading shows the moving dots and disables the form's
 * controls. A change of either scrolls the conversation to its end.
 */
import { Mic, SendHorizontal, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useVoiceInput } from "@/core/voice/useVoiceInput";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { usePageMark } from "@/ui/page/usePageMark";
import { AssistantMessage } from "./AssistantMessage";
import { useAssistantChat } from "./useAssistantChat";

interface AssistantPanelProps {
  onClose: () => void;
  /** Names the screen to the server, with every question. */
  pageLabel: string;
  greeting: string;
}

/**
 * The dots start their bounce 0, 150 and 300 ms in, which makes a wave. Screen readers get the
 * label of the list item instead, and the dots stand still for people who ask for reduced motion.
 */
const Thinking = () => (
  <li
    role="status"
    aria-label={tr("L'assistant réfléchit")}
    className="flex w-fit gap-1 rounded-lg border border-border bg-surface px-3 py-3"
  >
    {[0, 150, 300].map((delay) => (
      <span
        key={delay}
        aria-hidden
        style={{ animationDelay: `${delay}ms` }}
        className="size-2 animate-bounce rounded-full bg-light motion-reduce:animate-none"
      />
    ))}
  </li>
);

/** The conversation. It ends when the panel closes. */
export function AssistantPanel({ onClose, pageLabel, greeting }: AssistantPanelProps) {
  const { messages, isLoading, sendMessage } = useAssistantChat();
  const { isListening, isSupported, transcript, start, stop, resetTranscript } = useVoiceInput();
  const [text, setText] = useState("");
  const end = useRef<HTMLDivElement>(null);
  usePageMark("assistant-panel", true);
  // void keeps the effect from returning a value, which React would take for a clean-up function.
  // The second ?. lets the panel run where elements have no scrollIntoView, as in jsdom.
  useEffect(() => void end.current?.scrollIntoView?.({ behavior: "smooth", block: "end" }), [messages, isLoading]);

  // The last transcript already dealt with. It tells a new phrase from a mere render, so typing
  // does not add the phrase again.
  const [heard, setHeard] = useState("");

  // Setting state during render is allowed under such a condition: React renders again at once,
  // and then both are equal. Without setHeard it would loop. The text "Mes ventes" and the
  // transcript " hier" give "Mes ventes hier"; an empty field gets no leading space. The emptied
  // transcript also passes here and leaves the text alone, so the same phrase can be dictated
  // again.
  if (transcript !== heard) {
    setHeard(transcript);
    if (transcript) setText(`${text && `${text} `}${transcript.trimStart()}`);
  }

  // Emptied at once, so that every phrase is added once.
  useEffect(() => {
    if (transcript) resetTranscript();
  }, [transcript, resetTranscript]);

  const send = () => {
    if (!text.trim() || isLoading) return;
    void sendMessage(text, pageLabel);
    setText("");
  };

  // The first button is a full-screen backdrop for small screens, where a press beside the panel
  // closes it. It is kept from the tab order and from screen readers, as the header has a labelled
  // button that does the same.
  return (
    <>
      <button
        type="button"
        tabIndex={-1}
        aria-hidden
        data-back
        onClick={onClose}
        className="fixed inset-0 z-40 bg-black/50 sm:hidden"
      />
      <section
        aria-label={tr("Assistant VARNO")}
        // Above the round buttons, or above the till's own keyboard.
        className="fixed bottom-(--foot) z-41 flex flex-col overflow-hidden border border-border bg-background text-main shadow-float [--foot:var(--virtual-keyboard-height,0px)] max-sm:inset-x-0 max-sm:max-h-[min(85dvh,calc(100dvh-var(--foot)))] max-sm:animate-sheet-in max-sm:rounded-t-lg sm:end-(--assistant-corner) sm:max-h-[min(560px,calc(100dvh-var(--foot)-16px))] sm:w-[380px] sm:animate-scale-in sm:rounded-lg sm:[--foot:max(calc(var(--floating-bottom)+var(--floating-size)+12px),calc(var(--virtual-keyboard-height,0px)+8px))]"
      >
        <header className="flex shrink-0 items-center justify-between border-b border-border bg-surface py-1 ps-4 pe-1">
          <h2 className={ds.text.dialogTitle}>{tr("Assistant VARNO")}</h2>
          <button type="button" aria-label={tr("Fermer")} onClick={onClose} className={ds.iconButton}>
            <X aria-hidden size={20} />
          </button>
        </header>
        <div className="min-h-[220px] sideways:min-h-0 flex-1 overflow-y-auto overscroll-contain p-3">
          {messages.length === 0 && !isLoading && (
            <p className="flex min-h-[190px] sideways:min-h-0 items-center justify-center px-4 text-center text-sm text-muted">
              {greeting}
            </p>
          )}
          <ol aria-live="polite" className="flex flex-col gap-3">
            {messages.map((message) => (
              <AssistantMessage key={message.id} message={message} />
            ))}
            {isLoading && <Thinking />}
          </ol>
          <div ref={end} />
        </div>
        <form
          onSubmit={(event) => {
            // The browser would otherwise submit the form itself and reload the page.
            event.preventDefault();
            send();
          }}
          className="flex shrink-0 items-center gap-1 border-t border-border bg-surface p-2 pb-[calc(env(safe-area-inset-bottom,0px)+8px)]"
        >
          <input
            aria-label={tr("Votre question...")}
            placeholder={tr("Votre question...")}
            value={text}
            disabled={isLoading}
            onChange={({ target }) => setText(target.value)}
            className={cn(ds.form.input, "min-w-0 flex-1")}
          />
          {isSupported && (
            <button
              type="button"
              disabled={isLoading}
              aria-pressed={isListening}
              aria-label={isListening ? tr("Arreter la dictee") : tr("Dicter un message")}
              onClick={() => void (isListening ? stop() : start())}
              className={cn(ds.iconButton, isListening && "animate-pulse text-error")}
            >
              <Mic aria-hidden size={20} />
            </button>
          )}
          <button
            type="submit"
            aria-label={tr("Envoyer")}
            disabled={!text.trim() || isLoading}
            className={cn(ds.iconButton, "text-action-text")}
          >
            <SendHorizontal aria-hidden size={20} className="rtl:-scale-x-100" />
          </button>
        </form>
      </section>
    </>
  );
}
