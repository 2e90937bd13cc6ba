import { CreditCard } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { tr } from "@/i18n";
import { getTpeStatus } from "@/payments/terminal/tpeStatus";
import { cn } from "@/ui/kit";
import { chipTones, headerChip, noNotes } from "./headerStyles";

const POLL_MS = 30_000;

/** Whether the card terminal is ready. One that is keyed in by hand has nothing to say. */
export function TerminalChip() {
  const [status, setStatus] = useState<{ provider: string; connected: boolean } | null>(null);
  const isServerReachable = useStore(ConnectionStore, (state) => state.isServerReachable);
  useEffect(() => {
    let isStopped = false;

    const ask = async () => {
      try {
        const answer = await getTpeStatus();
        if (!isStopped) setStatus(answer);
      } catch {
        // The last known state stands; the connection has its own indicator.
      }
    };

    void ask();
    const timer = setInterval(() => void ask(), POLL_MS);

    return () => {
      isStopped = true;
      clearInterval(timer);
    };
  }, []);

  if (!status?.provider || status.provider === "manual") return null;

  const { connected } = status;
  // The till reaches the terminal through the server: "OK" would promise a payment that is refused.
  if (connected && !isServerReachable) return null;

  const text = `${tr("TPE")} ${connected ? "OK" : tr("HS")}`;

  return (
    <span
      title={text}
      className={cn(headerChip, "px-2.5", connected ? [chipTones.quiet, "max-sm:hidden"] : chipTones.alarm)}
    >
      <CreditCard aria-hidden size={17} />
      <span className={cn(connected ? "max-xl:sr-only" : "max-md:sr-only", noNotes)}>{text}</span>
    </span>
  );
}
