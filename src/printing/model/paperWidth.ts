/** An address may say how wide its paper is: "58mm:tcp://…". */
export function splitPaperWidth(path: string, otherwise: string): { path: string; paperWidth: string } {
  const width = /^(58|80)mm:/.exec(path)?.[1];
  return width ? { path: path.slice("58mm:".length), paperWidth: width } : { path, paperWidth: otherwise };
}
