import { useState } from "react";
import type { OpenTill } from "@/core/cash/openTills";
import { OpenTills, useOtherOpenTills } from "../closing/OpenTills";
import { ZReportModal } from "../closing/ZReportModal";

/** In the evening: which other till is still to be counted. A broken one is closed from here. */
export function OpenTillsPanel({ isReporting }: { isReporting: boolean }) {
  // The page stays open for hours: a Z that is refused for an open till must find it here.
  const tills = useOtherOpenTills(String(isReporting));
  const [counted, setCounted] = useState<OpenTill>();

  const leave = () => {
    setCounted(undefined);
    tills.reload();
  };

  return (
    <>
      <OpenTills of={tills} onCount={setCounted} />
      {counted && <ZReportModal till={counted} onClose={leave} />}
    </>
  );
}
