/*
 * Gives the demo restaurant three kiosks and keeps two of them looking alive. seedKiosks writes
 * the records, and startDemoKiosks then repeats beatDemoKiosks on a timer, which renews the time
 * of the last signal in the store.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { Context } from "../kernel/api";
import { kioskKind, type KioskRecord } from "../kiosks/fleet";
import { COMPTOIR } from "./signIn";

const FLEET: ReadonlyArray<Pick<KioskRecord, "id" | "name" | "serialNumber" | "ipAddress" | "terminalConfig">> = [
  {
    id: "borne-entree",
    name: "Borne entrée",
    serialNumber: "VB-0101",
    ipAddress: "192.168.1.61",
    terminalConfig: { provider: "simulator" },
  },
  {
    id: "borne-comptoir",
    name: "Borne comptoir",
    serialNumber: "VB-0102",
    ipAddress: "192.168.1.62",
    terminalConfig: { provider: "simulator" },
  },
  { id: "borne-terrasse", name: "Borne terrasse", serialNumber: "VB-0103", ipAddress: null, terminalConfig: null },
];
/** Waits in its box: it has never given a signal. */
const UNUSED = "borne-terrasse";
const EVERY_MS = 30_000;

export function seedKiosks({ store, now }: Pick<Context, "store" | "now">): void {
  const createdAt = now().toISOString();

  // Written under fixed ids, which the beat later looks for.
  for (const kiosk of FLEET) {
    kioskKind(store).put(COMPTOIR.id, {
      ...kiosk,
      deviceType: "KIOSK",
      lastHeartbeat: kiosk.id === UNUSED ? null : createdAt,
      locked: false,
      featureFlags: {},
      createdAt,
    });
  }
}

/**
 * One round of signals. A kiosk is switched off by a file of its name, `kiosks/borne-entree.off`, in the data folder.
 */
export function beatDemoKiosks({ store, now, dataDir }: Pick<Context, "store" | "now" | "dataDir">): void {
  const kiosks = kioskKind(store);

  for (const kiosk of kiosks.list(COMPTOIR.id)) {
    // A skipped kiosk keeps its old lastHeartbeat and so falls silent. Kiosks that are not in
    // FLEET are left alone too.
    if (
      kiosk.id === UNUSED ||
      !FLEET.some(({ id }) => id === kiosk.id) ||
      existsSync(join(dataDir, "kiosks", `${kiosk.id}.off`))
    )
      continue;
    // The record is written back without restartAskedAt, so a beat also counts as the restart that
    // was asked for.
    const { restartAskedAt: _done, ...back } = kiosk;
    kiosks.put(COMPTOIR.id, { ...back, lastHeartbeat: now().toISOString() });
  }
}

export function startDemoKiosks(context: Context): void {
  const beat = () => {
    // Once the database is closed the timer ends itself.
    if (!context.store.db.open) return clearInterval(timer);

    try {
      context.store.transaction(() => beatDemoKiosks(context));
    } catch (error) {
      // A failed round is only logged, and the next one runs as usual.
      console.error("demo kiosks", error);
    }
  };

  const timer = setInterval(beat, EVERY_MS);
  // The timer alone does not keep the process running.
  timer.unref();
  // The first round has to come after timer is assigned, as beat may read it.
  beat();
}
