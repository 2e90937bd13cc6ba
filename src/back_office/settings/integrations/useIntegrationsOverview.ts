import { type IntegrationStatus, tpeIntegrationStatus } from "@/back_office/shared/tpeStatus";
import { getTpeConfig } from "@/payments/terminal/tpeConfig";
import { useLoaded } from "@/ui/page/useLoaded";
import { fetchDeliveryConfig } from "../delivery/deliveryConfig";
import { fetchReportSettings } from "../reports/reportEmails";
import {
  accountingIntegrationStatus,
  deliveryIntegrationStatus,
  LOADING_INTEGRATION_STATUS,
} from "./integrationStatus";

interface IntegrationsOverview {
  payment: IntegrationStatus;
  delivery: IntegrationStatus;
  accounting: IntegrationStatus;
}

/** A service whose state cannot be read leaves the others alone. */
const ifRead = <T>(answer: Promise<T>): Promise<T | undefined> => answer.catch(() => undefined);

/** How the outside services stand; all of them for those who may see every group. */
export function useIntegrationsOverview(seesAll: boolean) {
  const { value, isLoading, reload } = useLoaded<IntegrationsOverview>(
    `integrations-${String(seesAll)}`,
    async () => {
      const [terminal, delivery, reports] = await Promise.all([
        ifRead(getTpeConfig()),
        seesAll ? ifRead(fetchDeliveryConfig().then((config) => ({ config }))) : undefined,
        seesAll ? ifRead(fetchReportSettings()) : undefined,
      ]);

      return {
        payment: tpeIntegrationStatus(terminal),
        delivery: deliveryIntegrationStatus(delivery),
        accounting: accountingIntegrationStatus(reports),
      };
    },
    { keepsLast: true },
  );
  const loading = LOADING_INTEGRATION_STATUS();
  return { overview: value ?? { payment: loading, delivery: loading, accounting: loading }, isLoading, reload };
}
