import { keepAim } from "@/ui/keyboard";

/** So long after the last press no finger is on its way to the next thing in a list. */
const REST_MS = 3000;

/** Somebody writes a note or gives a discount: what they do it to stays where it is, and what it is. */
function isInUse(list: HTMLElement | null): boolean {
  const { activeElement } = document;
  const dialog = [...document.querySelectorAll("[data-dialog-layer]")].at(-1);
  if (document.querySelector("[data-keyboard-editor]") || dialog?.contains(list) === false) return true;
  return activeElement instanceof HTMLInputElement && list?.contains(activeElement) === true;
}

/** Has a list move what it had left in its place, unless somebody needs it there. */
export function closeUp(list: HTMLElement | null, move: () => void): void {
  if (isInUse(list)) return;
  // What stands around the list moves with it.
  keepAim(document.body);
  move();
}

/** The same once nobody goes on in the list. Ends when what it gives back is called. */
export function closeUpAtRest(list: HTMLElement | null, move: () => void): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;

  const wait = () => {
    clearInterval(timer);
    timer = setInterval(() => closeUp(list, move), REST_MS);
  };

  wait();
  list?.addEventListener("pointerdown", wait);

  return () => {
    clearInterval(timer);
    list?.removeEventListener("pointerdown", wait);
  };
}
