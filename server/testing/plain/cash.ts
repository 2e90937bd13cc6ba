import { cashKinds } from "../../cash/records";
import { ApiError } from "../../kernel/errors";
import type { Differences } from "./difference";

export const CASH: Differences = [
  { at: "GET /api/admin/cash/open-tills", isMissing: true },
  { event: "cash:closed", isMissing: true },
  { at: "GET /api/admin/cash/current-session", lacks: ["closedElsewhere"] },
  { at: /^\w+ \/api\/admin\/cash\//, lacks: ["late", "rungUpBy"] },
  { at: "GET /api/admin/cash/x-report", lacks: ["openingFloat", "movements"] },
  {
    at: "POST /api/admin/cash/close",
    needs: ["closingFloat", "openingFloat", "openedAt"],
    // It does not answer a second closing with the report of the first.
    before: ({ openedAt }, { context }) => {
      if (cashKinds(context.store).sessions.findByRef(String(openedAt))?.record.closedAt)
        throw new ApiError(400, "VALIDATION_ERROR", "Aucune session ouverte");
    },
  },
];
