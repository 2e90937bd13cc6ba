/** What a speech service tells the screen that dictates. */
export interface DictationEvents {
  onListening: (isListening: boolean) => void;
  /** A newly recognised piece of text, never empty. */
  onText: (text: string) => void;
}

export interface Dictation {
  start: () => Promise<void>;
  stop: () => Promise<void>;
  /** The screen has gone: everything stops and the microphone is free again. */
  dispose: () => void;
}
