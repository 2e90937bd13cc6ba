/**
 * A few characters that stand for a text: 32-bit FNV-1a over whole UTF-16 units. Tells apart what is few, and protects
 * nothing.
 */
export function shortHash(text: string): string {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index += 1) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  return (hash >>> 0).toString(36);
}
