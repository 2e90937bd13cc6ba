/** The same evening for the same number. */
export function chanceOf(seed: number) {
  let state = seed;

  const next = () => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return state / 2_147_483_648;
  };

  return {
    next,
    // With `most` at 3, a `next` of 0.5 gives 1 + 1 = 2.
    upTo: (most: number) => 1 + Math.floor(next() * most),
    // An empty list gives undefined.
    pick: <T>(list: readonly T[]) => list[Math.floor(next() * list.length)],
  };
}
