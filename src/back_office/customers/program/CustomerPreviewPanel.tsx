/*
 * Shows the loyalty program from the customer's side, as on a printed ticket or on a kiosk, above
 * three current figures. The upper panel is computed from the preview input, so it follows the
 * settings as they are edited; the lower one combines the stats with the mode and rate passed in.
 * Both computations happen in customerPreview, and this component keeps just the choice between
 * ticket and kiosk.
 */
import { useState } from "react";
import { customerTranslate } from "@/customers/i18n";
import { cn, ds, Panel, SegmentButton, SegmentedControl } from "@/ui/kit";
import { ProgressBar } from "../../shared/ProgressBar";
import { buildCustomerPreview, type CustomerPreviewInput, previewStatsFigures } from "./customerPreview";
import type { LoyaltyStats } from "./loyaltySettings";

interface CustomerPreviewPanelProps {
  /**
   * Null or an empty name falls back to a general wording on the ticket; the kiosk view doesn't
   * show the name.
   */
  restaurantName: string | null;
  /**
   * The settings being edited, whose mode also decides which figures and labels the lower panel
   * shows.
   */
  preview: CustomerPreviewInput;
  stats: LoyaltyStats;
  /**
   * Used for the lower figures alone; the example above takes its values from preview.
   */
  eurosPer100: number;
}

/**
 * Names the balance by mode: a card for STAMPS, points for REWARDS, and a money pot for the
 * remaining case. The name serves both as the visible title and as the label of the progress bar.
 */
const balanceName = ({ mode }: CustomerPreviewInput) => {
  if (mode === "STAMPS") return customerTranslate("Ta carte");
  return mode === "REWARDS" ? customerTranslate("Tes points") : customerTranslate("Ta cagnotte");
};

/** What a customer sees of the program that is being edited, and what the saved one has come to. */
export function CustomerPreviewPanel({ restaurantName, preview, stats, eurosPer100 }: CustomerPreviewPanelProps) {
  // Local because it changes the look alone: switching swaps the greeting line and the colours,
  // while headline and progress stay the same.
  const [medium, setMedium] = useState<"ticket" | "kiosk">("ticket");
  const { headline, progressText, progress } = buildCustomerPreview(preview);
  const { members, outstanding, outstandingLabel, redeemed } = previewStatsFigures(preview.mode, stats, eurosPer100);
  // progress is a fraction and the bar counts to 100, so 0.375 becomes 38.
  const percent = Math.round(progress * 100);
  const isKiosk = medium === "kiosk";
  // Built during render so that the labels are translated then. "as const" keeps the ids as the
  // literals "ticket" and "kiosk"; as plain strings, setMedium would not accept them.
  const media = [
    { id: "ticket", label: customerTranslate("Ticket") },
    { id: "kiosk", label: customerTranslate("Borne") },
  ] as const;

  return (
    <aside aria-label={customerTranslate("Aperçu du programme")} className="flex min-w-0 flex-col gap-4">
      <Panel className="flex flex-col gap-3">
        <div className="flex flex-wrap items-center justify-between gap-2">
          <h3 className={ds.text.sectionTitle}>{customerTranslate("Ce que voit le client")}</h3>
          <SegmentedControl role="group" aria-label={customerTranslate("Support")}>
            {media.map(({ id, label }) => (
              <SegmentButton key={id} active={id === medium} onClick={() => setMedium(id)} className="h-9 px-3 text-sm">
                {label}
              </SegmentButton>
            ))}
          </SegmentedControl>
        </div>
        <div
          className={cn(
            "rounded-lg border p-4",
            isKiosk ? "border-transparent bg-varno-green-900 text-white" : "border-dashed border-light",
          )}
        >
          <p className={cn("text-sm", isKiosk ? "text-white/80" : "text-muted")}>
            {isKiosk
              ? customerTranslate("Bonjour 👋 · écran de fin de commande")
              : customerTranslate("{{p0}} · bas du ticket", {
                  p0: restaurantName || customerTranslate("Votre établissement"),
                })}
          </p>
          <p className="mt-3 text-sm font-semibold">{balanceName(preview)}</p>
          <p className="mb-2 font-display text-3xl font-bold tabular-nums">{headline}</p>
          <ProgressBar label={balanceName(preview)} value={percent} max={100} />
          <p className="mt-2 text-sm">{progressText}</p>
        </div>
        <p className="text-sm text-muted">{customerTranslate("Exemple calculé avec les réglages ci-contre.")}</p>
      </Panel>
      <Panel>
        <h3 className={ds.text.sectionTitle}>{customerTranslate("En ce moment")}</h3>
        <dl className="mt-3 grid grid-cols-3 gap-3">
          {(
            [
              [customerTranslate("Membres"), members],
              [outstandingLabel, outstanding],
              [customerTranslate("Utilisés ce mois"), redeemed],
            ] as const
          ).map(([label, value]) => (
            <div key={label} className="flex min-w-0 flex-col justify-between">
              <dt className="text-xs text-muted">{label}</dt>
              <dd className="font-display text-lg font-bold tabular-nums wrap-break-word">{value}</dd>
            </div>
          ))}
        </dl>
      </Panel>
    </aside>
  );
}
