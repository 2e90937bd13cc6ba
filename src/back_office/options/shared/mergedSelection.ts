/** What was ticked and unticked here, over what others have made of it meanwhile. */
export const mergedSelection = (before: readonly string[], chosen: readonly string[], current: readonly string[]): string[] => [
  ...new Set([...current.filter((id) => chosen.includes(id) || !before.includes(id)), ...chosen.filter((id) => !before.includes(id))]),
];
