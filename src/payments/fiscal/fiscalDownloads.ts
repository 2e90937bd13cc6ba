import { isPageType } from "@/core/http/transport";
import { saveOrShareFile } from "@/core/platform/saveOrShareFile";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";

export interface FiscalPeriod {
  /** Days written YYYY-MM-DD. */
  from?: string;
  to?: string;
}

const today = (): string => new Date().toISOString().slice(0, 10);

/** A year of entries takes the server longer than the shared client waits, so these two have no time limit. */
async function download(
  path: string,
  query: Readonly<Record<string, string | undefined>>,
  signal?: AbortSignal,
): Promise<Response> {
  const { apiUrl, token } = authStore.getState();
  const params = new URLSearchParams(
    Object.entries(query).filter((entry): entry is [string, string] => Boolean(entry[1])),
  );
  // oxlint-disable-next-line no-restricted-globals -- see above
  const answer = await fetch(`${apiUrl.replace(/\/+$/, "")}${path}?${params.toString()}`, {
    headers: { Authorization: `Bearer ${token ?? ""}` },
    ...(signal ? { signal } : {}),
  });

  // The page of a network that wants a sign-in would be kept as the year's entries.
  if (answer.ok && isPageType(answer.headers.get("content-type"))) throw new TypeError("Failed to fetch");
  return answer;
}

export async function downloadFiscalExport(
  { from, to, format = "csv" }: FiscalPeriod & { format?: string } = {},
  signal?: AbortSignal,
): Promise<void> {
  const answer = await download("/api/admin/fiscal/export", { from, to, format }, signal);
  if (!answer.ok) throw new Error(tr("Erreur export fiscal: {{p0}}", { p0: answer.status }));
  await saveOrShareFile(`export-fiscal-${today()}.${format}`, await answer.blob());
}

/** The file of accounting entries. Its name is part of the format, so the server gives it. */
export async function downloadFecExport({ from, to }: FiscalPeriod = {}, signal?: AbortSignal): Promise<void> {
  const answer = await download("/api/admin/fiscal/fec", { from, to }, signal);
  if (!answer.ok) throw new Error(tr("Erreur export FEC"));
  const named = /filename="([^"]+)"/.exec(answer.headers.get("content-disposition") ?? "")?.[1];
  await saveOrShareFile(
    named ?? `FEC${today().replaceAll("-", "")}.txt`,
    new Blob([await answer.arrayBuffer()], { type: "text/plain" }),
    "text/plain",
  );
}
