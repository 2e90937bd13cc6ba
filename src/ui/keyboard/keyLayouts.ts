const row = (keys: string): readonly string[] => keys.split(" ");

export const KEYBOARD_LETTER_ROWS = [
  row("1 2 3 4 5 6 7 8 9 0"),
  row("a z e r t y u i o p"),
  row("q s d f g h j k l m"),
  row("w x c v b n"),
] as const;

export const KEYBOARD_SYMBOL_ROWS = [
  row("1 2 3 4 5 6 7 8 9 0"),
  row("@ # / % & * ( ) - _"),
  row("+ = . , ! ? : ; '"),
] as const;

export const KEYBOARD_ACCENT_KEYS = row("é è ê à ç ù ô î");
