import { useEffect, useState } from "react";
import { createHandTyping, type TypedKey } from "./scans";

type PadKey = TypedKey & Pick<Event, "target" | "currentTarget" | "preventDefault">;

/**
 * What a pad does with the keys of a keyboard. The answer is fed with every key press; the pad hears of those that a
 * person made.
 */
export function useHandTyping(onKey: (key: TypedKey) => void): (event: PadKey) => void {
  const [typing] = useState(() => createHandTyping());
  useEffect(() => typing.listen(onKey));
  useEffect(() => typing.stop, [typing]);

  return (event) => {
    const { key, target, currentTarget } = event;

    if (currentTarget instanceof HTMLElement && target !== currentTarget) {
      // Enter and Space belong to the button that has the focus.
      if (key === "Enter" || key === " ") return;
      // An amount chosen before would come back with the Enter after the typing.
      if (key.length === 1 || key === "Backspace") currentTarget.focus({ preventScroll: true });
    }

    // It may close the pad, and would then press whatever gets the focus back.
    if (key === "Enter") event.preventDefault();
    typing.feed(event);
  };
}
