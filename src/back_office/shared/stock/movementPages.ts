import { getClient } from "@/core/http/client";
import { asRecord, isRecord, toNumber } from "@/core/lib/json";

export interface MovementQuery {
  page?: number;
  limit?: number;
  type?: string | undefined;
  search?: string | undefined;
}

export interface MovementPage<Movement> {
  data: Movement[];
  total: number;
  page: number;
  totalPages: number;
}

export function movementPage<Movement>(body: unknown, page: number): MovementPage<Movement> {
  const { data = [], total, totalPages } = asRecord(body);
  if (!isRecord(body) || !Array.isArray(data)) throw new Error("The movements were answered without a list");
  return { data: data as Movement[], total: toNumber(total), page, totalPages: toNumber(totalPages) };
}

export async function readMovementPage<Movement>(
  path: string,
  { page = 1, limit = 20, type, search }: MovementQuery,
): Promise<MovementPage<Movement>> {
  const params = { page, limit, ...(type ? { type } : {}), ...(search ? { search } : {}) };
  return movementPage((await getClient().get<unknown>(path, { params })).data, page);
}
