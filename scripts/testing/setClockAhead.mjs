/**
 * From now on `Date` is so many milliseconds ahead of the machine, and goes on running. It is also sent to the browser
 * as a text, so it uses nothing outside itself.
 */
export function setClockAhead(ahead) {
  const machineNow = Date.now;
  const now = () => machineNow() + ahead;
  Date.now = now;
  const AheadDate = new Proxy(Date, {
    construct: (target, args, self) =>
      Reflect.construct(target, args.length === 0 ? [now()] : args, self === AheadDate ? target : self),
    apply: (target) => new target(now()).toString(),
  });

  Date.prototype.constructor = AheadDate;
  globalThis.Date = AheadDate;
}
