import { useState } from "react";
import type { OpenTill } from "@/core/cash/openTills";
import { OpenTills, useOtherOpenTills } from "../closing/OpenTills";
import { ZReportModal } from "../closing/ZReportModal";

/** In the evening: which other till is still to be counted. A broken one is closed from here. */
export function OpenTillsPanel() {
  const tills = useOtherOpenTills();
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
