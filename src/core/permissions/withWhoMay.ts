import { failedAnswer } from "@/core/http/failures";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { isOwnerRole } from "./catalogue";

/**
 * Says who can go on where this member may not. A plain server asks whoever sends an order, or takes its money, for the
 * right to a discount, though a manager has given it. What an owner is refused has another reason.
 */
export const withWhoMay = (error: unknown, told: string): string =>
  told && failedAnswer(error).status === 403 && !isOwnerRole(authStore.getState().user?.role)
    ? `${told.replace(/\.$/, "")}. ${tr("Quelqu'un qui en a le droit peut continuer avec son code.")}`
    : told;
