/*
 * Holds the restaurant's identity as a form of plain strings and moves it to and from the server.
 * restaurantInfoForm turns missing values into empty text for the inputs, and
 * restaurantInfoPayload trims them on the way back. useRestaurantIdentity wraps loading and saving
 * in a settings draft and reloads it when the session's copy changes.
 */
import { useEffect } from "react";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { withStart } from "@/core/lib/edits";
import { toast } from "@/core/notify/notifStore";
import { fetchRestaurantInfo, updateRestaurantInfo } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import type { RestaurantInfo } from "@/core/session/user";
import { tr } from "@/i18n";
import { refusal, RefusedEntry, useSettingsDraft } from "@/ui/settings";

export type RestaurantInfoForm = Record<"name" | "address" | "phone" | "siret" | "tvaNumber", string>;

export const restaurantInfoForm = ({
  name,
  address,
  phone,
  siret,
  tvaNumber,
}: Partial<RestaurantInfo>): RestaurantInfoForm => ({
  name: name ?? "",
  address: address ?? "",
  phone: phone ?? "",
  siret: siret ?? "",
  tvaNumber: tvaNumber ?? "",
});

/** Trimmed; numbers that are left blank are none. */
const restaurantInfoPayload = ({ name, address, phone, siret, tvaNumber }: RestaurantInfoForm): RestaurantInfo => ({
  name: name.trim(),
  address: address.trim(),
  phone: phone.trim(),
  siret: siret.trim() || null,
  tvaNumber: tvaNumber.trim() || null,
});

async function save(form: RestaurantInfoForm, before: RestaurantInfoForm): Promise<RestaurantInfoForm> {
  // A name of spaces counts as blank; the refusal comes before any request.
  if (form.name.trim() === "") throw new RefusedEntry(tr("Le nom commercial est obligatoire."));

  const isHere = sameRestaurant();
  // The starting values go through the same payload function, so stray spaces or a blank number do
  // not make the two sides differ.
  const saved = await updateRestaurantInfo(withStart(restaurantInfoPayload(form), restaurantInfoPayload(before)));
  // Skipped if the restaurant has changed during the request, so its details do not end up in
  // another's session.
  if (isHere()) authStore.getState().setRestaurantInfo(saved);
  toast(tr("Fiche établissement enregistrée"), "success");
  return restaurantInfoForm(saved);
}

/** The restaurant's identity as it is edited. Another till's changes arrive around the edits. */
export function useRestaurantIdentity() {
  const draft = useSettingsDraft<RestaurantInfoForm>("restaurant-info", {
    load: async () => restaurantInfoForm(await fetchRestaurantInfo()),
    save,
    onRefused: refusal("EstablishmentSection:save", (error) =>
      apiErrorMessage(error, tr("Impossible d'enregistrer la fiche établissement")),
    ),
  });
  const { reload } = draft;
  useEffect(
    () =>
      authStore.subscribe((state, before) => {
        // Compared by reference, so other session changes cause no reload. The effect returns the
        // unsubscribe function, which ends the listening on unmount.
        if (state.restaurantInfo !== before.restaurantInfo) reload();
      }),
    [reload],
  );
  return draft;
}
