export interface ReservationRecord {
  id: string;
  customerName: string;
  customerPhone: string | null;
  customerEmail: string | null;
  /** The moment for which the table is kept. */
  date: string;
  partySize: number;
  status: "CONFIRMED" | "SEATED" | "CANCELLED" | "COMPLETED" | "NO_SHOW";
  source: "PHONE" | "MANUAL" | "ONLINE";
  notes: string | null;
  tableId: string | null;
  createdAt: string;
}
