/** Works through a list with a few at a time: hundreds of calls at once would hold up every other one of the till. */
export async function eachOf<T>(items: readonly T[], work: (item: T) => Promise<unknown>, atOnce = 6): Promise<void> {
  const next = items.values();

  const worker = async () => {
    for (const item of next) await work(item);
  };

  await Promise.all(Array.from({ length: Math.min(atOnce, items.length) }, worker));
}
