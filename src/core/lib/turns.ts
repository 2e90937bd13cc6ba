/** Work on the same thing is done one after the other, whatever became of the work before it. */
export function createTurns() {
  const turns = new Map<string, Promise<unknown>>();

  return {
    inTurn: <T>(thing: string, work: () => Promise<T>): Promise<T> => {
      const turn = (turns.get(thing) ?? Promise.resolve()).then(work);
      const ended = turn
        .catch(() => undefined)
        .then(() => {
          if (turns.get(thing) === ended) turns.delete(thing);
        });

      turns.set(thing, ended);
      return turn;
    },
    /** Nobody waits for what is under way any more. */
    clear: () => turns.clear(),
  };
}
