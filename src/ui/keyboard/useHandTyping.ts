import { useEffect, useState } from "react";
import { createHandTyping, type TypedKey } from "./scans";

/** What a pad does with the keys of a keyboard. The answer is fed with every key press; the pad hears of those that a person made. */
export function useHandTyping(onKey: (key: TypedKey) => void): (event: TypedKey) => void {
  const [typing] = useState(() => createHandTyping());
  useEffect(() => typing.listen(onKey));
  useEffect(() => typing.stop, [typing]);
  return typing.feed;
}
