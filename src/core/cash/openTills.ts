import { askAdditions, getClient } from "@/core/http/client";

/** A till whose drawer is still to be counted. */
export interface OpenTill {
  sessionId: string;
  deviceId: string;
  name: string;
  openedAt: string;
  openedBy: string | null;
  openingFloat: number;
  /** When it last said that it is switched on. */
  heardAt: string | null;
}

/** How the last session of a till ended that somebody closed from another one. */
export interface ClosedElsewhere {
  openedAt: string;
  closedAt: string;
  by: string | null;
  from: string;
}

/** None at a server that keeps no such list. */
export async function fetchOpenTills(): Promise<OpenTill[]> {
  if (!(await askAdditions())) return [];
  const { data } = await getClient().get<{ tills: OpenTill[] }>("/api/admin/cash/open-tills");
  return data.tills;
}
