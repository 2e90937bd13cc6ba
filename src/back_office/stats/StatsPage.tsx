import { CashReportsPage } from "@/payments/reports/CashReportsPage";
import { StatsView } from "./StatsView";

export const StatsPage = () => <StatsView reports={<CashReportsPage embedded />} />;
