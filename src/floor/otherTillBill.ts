import type { OtherTillsTable } from "@/tables/otherTills/otherTills";
import type { PlanBill } from "./canvas/TableCard";

/** A table of another till as the plan shows it. */
export const otherTillBill = ({ status, covers, left }: OtherTillsTable): PlanBill => ({
  status: status === "BILL" ? "BILL_REQUESTED" : "OPEN",
  covers,
  remainingAmount: left,
  isOnTill: true,
});

/** A table of which only its unpaid orders are known. */
export const orderAloneBill = (left: number | undefined): PlanBill => ({
  status: "OPEN",
  covers: 0,
  remainingAmount: left,
  isOrderAlone: true,
});
