/*
 * Converts past orders into points or stamps in two steps. A dry run fills preview, which brings
 * up the convert button when there are orders to convert; that button opens a confirmation, and
 * confirming starts the real run. Both go through run, which shares the busy state and the error
 * line between them. A successful real run replaces the preview with its outcome, so converting
 * again takes a new dry run.
 */
import { useState } from "react";
import { useCustomerApiClient, useCustomerNotify } from "@/customers/client/customerApiClient";
import { CustomerConfirmDialog } from "@/customers/CustomerConfirmDialog";
import { customerTranslate } from "@/customers/i18n";
import { convertLoyaltyHistory, type LoyaltyConversionResult, type LoyaltyMode } from "@/customers/loyaltyService";
import { ds, Panel, POSButton } from "@/ui/kit";
import { useSentOnce } from "../../shared/useSentOnce";
import { ChoiceChips } from "./ChoiceChips";
import { describeConversionPreview, describeConversionResult, mapConversionError } from "./loyaltyTexts";

/**
 * The periods offered, in months; the initial value of months has to be one of them to show as
 * selected.
 */
const PERIODS: readonly number[] = [1, 3, 6, 12];

/** Turns past orders that carry a phone number into points or stamps: first what would happen, then for good. */
export function LoyaltyHistoryConversion({ mode }: { mode: LoyaltyMode }) {
  const client = useCustomerApiClient();
  const notify = useCustomerNotify();
  const [months, setMonths] = useState(3);
  // The result of the last dry run for the period now selected. Null hides both the summary and
  // the convert button.
  const [preview, setPreview] = useState<LoyaltyConversionResult | null>(null);
  // Tells which run is under way: "dry" changes the label of the preview button, and either value
  // disables the period chips and both buttons.
  const [running, setRunning] = useState<"dry" | "real" | null>(null);
  const [isAsking, setAsking] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // Kept apart from preview so that the result of a real run stays visible after the preview is
  // gone. isTruncated adds the line saying that orders remain and the conversion should be run
  // again.
  const [outcome, setOutcome] = useState<{ text: string; isTruncated: boolean } | null>(null);

  // The real run goes through useSentOnce, which supplies the key passed with the request; the dry
  // run calls the service directly, without a key. The false here is what makes it a real
  // conversion.
  const convertOnce = useSentOnce((period: number, key) => convertLoyaltyHistory(client, period, false, key));

  const run = async (kind: "dry" | "real") => {
    setRunning(kind);
    setError(null);

    try {
      // months is read from the render in which the run began; the chips are disabled meanwhile,
      // so the answer still belongs to the period shown.
      const result = await (kind === "dry" ? convertLoyaltyHistory(client, months, true) : convertOnce(months));

      if (kind === "dry") {
        setPreview(result);
        // A new preview removes the outcome of an earlier conversion, so the two messages don't
        // stand side by side.
        setOutcome(null);
      } else {
        const text = describeConversionResult(result, mode);
        setOutcome({ text, isTruncated: result.truncated });
        // The preview describes orders as they were before the conversion, so it is dropped, and
        // the convert button goes with it.
        setPreview(null);
        notify(text, "success");
      }
    } catch (failure) {
      // The preview stays after a failed run, so the conversion can be confirmed again without a
      // new dry run.
      setError(mapConversionError(failure));
    } finally {
      setRunning(null);
      // Closes the confirmation after failure too, since the error is shown in the panel beneath
      // it. For a dry run this changes nothing, as the dialog isn't open.
      setAsking(false);
    }
  };

  // Null while there is no preview; the confirmation below repeats this same text, so the user
  // confirms the figures just shown.
  const previewText = preview && describeConversionPreview(preview, mode);

  return (
    <Panel as="section" padding="lg" className="flex flex-col gap-4">
      <div>
        <h3 className={ds.text.dialogTitle}>{customerTranslate("Convertir l'historique")}</h3>
        <p className="text-sm text-muted">
          {mode === "STAMPS"
            ? customerTranslate(
                "Les commandes passées avec un numéro de téléphone rapportent des tampons, selon les règles actuelles.",
              )
            : customerTranslate(
                "Les commandes passées avec un numéro de téléphone rapportent des points, selon les règles actuelles.",
              )}
        </p>
      </div>
      <ChoiceChips
        label={customerTranslate("Période à convertir")}
        choices={PERIODS.map((period) => ({
          key: String(period),
          label: customerTranslate("{{p0}} mois", { p0: period }),
        }))}
        selected={String(months)}
        disabled={running !== null}
        onSelect={(key) => {
          setMonths(Number(key));
          // The figures belong to the previous period. If they stayed, the user could confirm a
          // 3-month preview and convert 12 months.
          setPreview(null);
          setError(null);
        }}
      />
      <div className="flex flex-wrap gap-2">
        <POSButton variant="secondary" disabled={running !== null} onClick={() => void run("dry")}>
          {running === "dry" ? customerTranslate("Calcul…") : customerTranslate("Voir ce que ça donne")}
        </POSButton>
        {preview && preview.orders > 0 && (
          <POSButton variant="action" disabled={running !== null} onClick={() => setAsking(true)}>
            {customerTranslate("Convertir")}
          </POSButton>
        )}
      </div>
      {previewText && <p role="status">{previewText}</p>}
      {outcome && (
        <div role="status" className="rounded-md bg-success/10 p-3 text-success">
          <p>{outcome.text}</p>
          {outcome.isTruncated && (
            <p className="font-bold">{customerTranslate("Il reste des commandes : relancez la conversion.")}</p>
          )}
        </div>
      )}
      {error && (
        <p role="alert" className="text-sm font-medium text-error">
          {error}
        </p>
      )}
      <CustomerConfirmDialog
        isOpen={isAsking}
        title={customerTranslate("Convertir l'historique ?")}
        message={customerTranslate("{{p0}}. Les clients verront ces {{p1}} sur leur compte fidélité.", {
          p0: previewText ?? "",
          p1: mode === "STAMPS" ? customerTranslate("tampons") : customerTranslate("points"),
        })}
        confirmText={customerTranslate("Convertir")}
        isPending={running !== null}
        onConfirm={() => void run("real")}
        onCancel={() => setAsking(false)}
      />
    </Panel>
  );
}
