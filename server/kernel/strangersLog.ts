/** Anybody on the network can cause these lines: without a limit they could fill the disk that the sales need. */
const LINES_A_MINUTE = 30;

let minute = 0;
let lines = 0;

/** Writes a line that whoever has no session can cause. */
export function logForStranger(line: string): void {
  const thisMinute = Math.floor(performance.now() / 60_000);
  lines = thisMinute === minute ? lines + 1 : 1;
  minute = thisMinute;
  if (lines <= LINES_A_MINUTE) console.warn(line);
  else if (lines === LINES_A_MINUTE + 1) console.warn("More reports came in this minute. They are left out.");
}
