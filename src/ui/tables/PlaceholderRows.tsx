/** Rows that hold the place of a list that is on its way. */
export const PlaceholderRows = ({ count }: { count: number }) => (
  <div aria-hidden className="space-y-2">
    {Array.from({ length: count }, (_, row) => (
      <div key={row} className="h-12 animate-pulse rounded-md bg-surface-2" />
    ))}
  </div>
);
