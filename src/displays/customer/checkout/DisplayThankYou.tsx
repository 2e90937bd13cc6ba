/*
 * Fills the free space with a check mark, the thanks and the parent's message; it keeps no state
 * and sets no timer, so the parent decides when it leaves.
 */
import { Check } from "lucide-react";
import { tr } from "@/i18n";

export const DisplayThankYou = ({ message }: { message: string }) => (
  <section role="status" className="flex min-h-0 flex-1 flex-col items-center justify-center px-10 text-center">
    <span
      aria-hidden
      className="display-mark flex size-36 items-center justify-center rounded-full bg-success text-success-foreground"
    >
      <Check className="size-20" strokeWidth={2.5} />
    </span>
    <h1 className="display-panel-in mt-10 font-display text-7xl leading-tight font-bold text-balance">
      {tr("Merci et à bientôt !")}
    </h1>
    <p className="display-panel-in mt-5 max-w-4xl text-3xl text-balance text-muted">{message}</p>
  </section>
);
