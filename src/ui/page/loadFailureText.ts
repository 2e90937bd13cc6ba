import { readFailure } from "@/core/http/failures";
import { tr } from "@/i18n";

/**
 * Why a panel has nothing to show. Without the right to see it, "try again" would be bad advice: it fails every time.
 */
export const loadFailureText = (error: unknown, otherwise = tr("Erreur de chargement")): string =>
  readFailure(error).status === 403 ? tr("Vous n'avez pas accès à ces informations.") : otherwise;
