/** Options of options, sheets of rows: nothing that a till says goes nearly as deep. */
const DEEPEST = 40;

/** How deep brackets stand in one another, those inside texts aside. */
function depthOf(text: string): number {
  let depth = 0;
  let deepest = 0;
  let isText = false;
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index);
    if (isText) {
      if (code === 0x5c) index++;
      else if (code === 0x22) isText = false;
    } else if (code === 0x22) isText = true;
    else if (code === 0x7b || code === 0x5b) deepest = Math.max(deepest, ++depth);
    else if (code === 0x7d || code === 0x5d) depth--;
  }
  return deepest;
}

/** Reads what a till sent. Whoever walks through a thousand levels, one call in the other, runs out of room. */
export function parseJson(text: string): unknown {
  if (depthOf(text) > DEEPEST) throw new SyntaxError("Nested too deep");
  return JSON.parse(text);
}
