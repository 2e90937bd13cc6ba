export const percentOf = (part: number, whole: number): number => (whole === 0 ? 0 : Math.round((part / whole) * 100));

export const shareText = (part: number, whole: number): string => `${percentOf(part, whole)}%`;
