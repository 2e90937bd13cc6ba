/**
 * Does a thing at once, and again after a pause when it was asked for meanwhile: a hundred calls in a row do it twice.
 */
export function atMostEvery(pauseMs: number, work: () => void): { run: () => void; stop: () => void } {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isWanted = false;

  const run = () => {
    isWanted = timer !== undefined;
    if (isWanted) return;
    timer = setTimeout(() => {
      timer = undefined;
      if (isWanted) run();
    }, pauseMs);
    work();
  };

  return { run, stop: () => clearTimeout(timer) };
}
