import { useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { detectPrinters, scanPrinterNetworks } from "@/printing/service/devicePrinters";
import { addFoundPrinters } from "../model/printerChanges";
import { scanNoticeText } from "../model/scanNotice";

const PORTS = [9100, 9200];

interface SearchOptions {
  deep?: boolean;
  target?: string;
}

/** Looks for printers by cable and on the network. */
export function usePrinterSearch() {
  const [isSearching, setSearching] = useState(false);
  const [notice, setNotice] = useState<string | null>(null);
  /** Not even a printer on a cable. */
  const [hasFoundNothing, setFoundNothing] = useState(false);

  const search = async ({ deep = false, target: typed = "" }: SearchOptions = {}) => {
    const target = typed.trim();
    setSearching(true);
    setNotice(null);

    try {
      const found = await detectPrinters({
        networkScan: "full",
        ports: PORTS,
        timeoutMs: deep ? 500 : 350,
        ...(deep ? { deepScan: true } : {}),
        ...(target ? { extraTargets: [target] } : {}),
      });

      addFoundPrinters(found);
      setFoundNothing(found.length === 0);
      const { networks } = await scanPrinterNetworks().catch(() => ({ networks: [] }));
      setNotice(
        scanNoticeText({
          networkPrinterCount: found.filter(({ type }) => type === "network").length,
          networks,
          deep,
          target,
        }),
      );
    } catch (error) {
      reportError("PrinterSection:detect", error);
      notifStore.getState().addNotif(tr("La detection des imprimantes a echoue."), "error");
    } finally {
      setSearching(false);
    }
  };

  return { isSearching, notice, hasFoundNothing, search };
}
