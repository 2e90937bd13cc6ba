import { useCallback, useEffect, useRef, useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { isKiosk, type Kiosk, kioskStatus } from "./kiosk";
import { fetchKiosks, restartKiosk, setKioskCardPayment, setKioskLocked } from "./kioskService";

const POLL_MS = 30_000;

export interface KioskFleet {
  kiosks: readonly Kiosk[];
  isFirstLoad: boolean;
  /** Whether the list could not be read yet: an empty one then means nothing. */
  isUnknown: boolean;
  /** The kiosk whose action runs, or "all". */
  running: string | null;
  setLocked: (kiosk: Kiosk, locked: boolean) => void;
  restart: (kiosk: Kiosk) => void;
  setCardPayment: (kiosk: Kiosk, enabled: boolean) => void;
  setAllLocked: (locked: boolean) => void;
  setAllCardPayment: (enabled: boolean) => void;
}

const namesOf = (kiosks: readonly Kiosk[]) => kiosks.map(({ name }) => name).join(", ");

/** Asks every kiosk at once, and says which of them did not take it. */
async function askAll(
  kiosks: readonly Kiosk[],
  ask: (kiosk: Kiosk) => Promise<void>,
  context: string,
): Promise<Kiosk[]> {
  const answers = await Promise.allSettled(kiosks.map(ask));
  for (const answer of answers) if (answer.status === "rejected") reportError(context, answer.reason);
  return kiosks.filter((_, index) => answers[index]?.status === "rejected");
}

/** The restaurant's kiosks, read again every half minute, and what can be done to them: one action at a time. */
export function useKioskFleet(): KioskFleet {
  const [records, setRecords] = useState<readonly Kiosk[]>();
  const [isFirstLoad, setFirstLoad] = useState(true);
  const [running, setRunning] = useState<string | null>(null);
  const isBusy = useRef(false);
  const lastAsked = useRef(0);

  const load = useCallback(() => {
    const turn = ++lastAsked.current;

    return fetchKiosks()
      .then(
        // A poll that was under way during an action knows nothing of it.
        (answer) => turn === lastAsked.current && setRecords(answer),
        (error: unknown) => {
          reportError("KiosksPage:load", error);
          toast(tr("Impossible de charger les bornes"), "error");
        },
      )
      .finally(() => setFirstLoad(false));
  }, []);

  useEffect(() => {
    void load();
    const polling = setInterval(() => void load(), POLL_MS);
    return () => clearInterval(polling);
  }, [load]);

  const run = async (id: string, action: () => Promise<void>) => {
    if (isBusy.current) return;

    isBusy.current = true;
    setRunning(id);
    await action();
    await load();
    isBusy.current = false;
    setRunning(null);
  };

  const runOne = (kiosk: Kiosk, action: () => Promise<string>) =>
    void run(kiosk.id, async () => {
      try {
        toast(await action(), "success");
      } catch (error) {
        reportError("KiosksPage:action", error);
        toast(tr("Action impossible sur cette borne"), "error");
      }
    });

  const kiosks = (records ?? []).filter(isKiosk);
  const sayMissed = (missed: readonly Kiosk[]) =>
    toast(tr("Action impossible sur certaines bornes : {{p0}}", { p0: namesOf(missed) }), "error");

  return {
    kiosks,
    isFirstLoad,
    isUnknown: records === undefined,
    running,
    setLocked: (kiosk, locked) =>
      runOne(kiosk, async () => {
        await setKioskLocked(kiosk.id, locked);

        return locked
          ? tr("{{p0}} mise en pause", { p0: kiosk.name })
          : tr("{{p0}} reprend le service", { p0: kiosk.name });
      }),
    restart: (kiosk) =>
      runOne(kiosk, async () => {
        const { queued } = await restartKiosk(kiosk.id);

        return queued === true
          ? tr("Redémarrage de {{p0}} en attente (borne injoignable)", { p0: kiosk.name })
          : tr("{{p0}} redémarre", { p0: kiosk.name });
      }),
    setCardPayment: (kiosk, enabled) =>
      runOne(kiosk, async () => {
        await setKioskCardPayment(kiosk.id, enabled);

        return enabled
          ? tr("Paiement carte rétabli sur {{p0}}", { p0: kiosk.name })
          : tr("Paiement carte bloqué sur {{p0}}", { p0: kiosk.name });
      }),
    setAllLocked: (locked) =>
      void run("all", async () => {
        const others = kiosks.filter((kiosk) => kiosk.locked !== locked);
        const offline = others.filter((kiosk) => kioskStatus(kiosk) === "offline");
        const missed = await askAll(
          others.filter((kiosk) => !offline.includes(kiosk)),
          (kiosk) => setKioskLocked(kiosk.id, locked),
          "KiosksPage:setAllLocked",
        );

        if (missed.length > 0) return sayMissed([...missed, ...offline]);
        if (offline.length === 0)
          return toast(
            locked ? tr("Toutes les bornes sont en pause") : tr("Toutes les bornes reprennent le service"),
            "success",
          );

        toast(
          locked
            ? tr("Bornes en pause, sauf {{p0}} (hors ligne)", { p0: namesOf(offline) })
            : tr("Les bornes reprennent le service, sauf {{p0}} (hors ligne)", { p0: namesOf(offline) }),
          "warning",
        );
      }),
    setAllCardPayment: (enabled) =>
      void run("all", async () => {
        const missed = await askAll(
          kiosks,
          (kiosk) => setKioskCardPayment(kiosk.id, enabled),
          "KiosksPage:setAllCardPayment",
        );

        if (missed.length > 0) return sayMissed(missed);
        toast(
          enabled
            ? tr("Paiement carte rétabli sur les bornes")
            : tr("Paiement carte bloqué : les clients paient au comptoir"),
          "success",
        );
      }),
  };
}
