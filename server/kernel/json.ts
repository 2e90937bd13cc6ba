/** Options of options, rows of sheets: nothing that a till sends is nested nearly as deep. */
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

/**
 * Reads what a till sent. It refuses a text that is nested a thousand levels deep: the functions that walk through it
 * call themselves at each level, and would overflow the stack.
 */
export function parseJson(text: string): unknown {
  if (depthOf(text) > DEEPEST) throw new SyntaxError("Nested too deep");
  return JSON.parse(text);
}
