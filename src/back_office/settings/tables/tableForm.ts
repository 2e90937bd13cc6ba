import type { FloorTable } from "@/tables/store/floorData";

export interface TableForm {
  name: string;
  seats: string;
}

const DEFAULT_SEATS = 4;

export const parseSeatCount = (text: string, fallback = DEFAULT_SEATS): number => {
  const count = Number.parseInt(text, 10);
  return count > 0 ? count : fallback;
};

export function validateNewTable({ name, seats }: TableForm): { name: string; seats: number } | undefined {
  const trimmed = name.trim();
  return trimmed ? { name: trimmed, seats: parseSeatCount(seats) } : undefined;
}

/** What is left blank stays as it was. */
export const resolveTableEdit = (
  { name, seats }: TableForm,
  table: Pick<FloorTable, "name" | "seats">,
): { name: string; seats: number } => ({
  name: name.trim() || table.name,
  seats: parseSeatCount(seats, table.seats),
});
