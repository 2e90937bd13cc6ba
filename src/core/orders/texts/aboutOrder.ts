/**
 * What a message about one order carries: it waits until that order is settled, and opens it. The history alone would
 * show the latest order, which is another one as soon as a colleague has sold something.
 */
export const aboutOrder = (id: string) => ({
  about: id,
  concerns: id,
  link: `/history?order=${encodeURIComponent(id)}`,
});
