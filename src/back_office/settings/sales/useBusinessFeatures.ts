import { useState } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import type { BusinessFeatures } from "@/core/business/features";
import { getClient } from "@/core/http/client";
import { toast } from "@/core/notify/notifStore";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import { tr } from "@/i18n";
import { changedFields, refusal, useDraftOf } from "@/ui/settings";

interface FeaturesAnswer {
  businessType: string;
  label: string;
  features: BusinessFeatures;
}

/** Sends the changed keys alone. */
async function updateBusinessFeatures(features: Partial<BusinessFeatures>): Promise<FeaturesAnswer> {
  const { data } = await getClient().put<{ data: FeaturesAnswer }>("/api/admin/settings/business-features", {
    features,
  });

  return data.data;
}

export const sayNotSaved = () => toast(tr("Impossible d'enregistrer ce réglage"), "error");

/**
 * Which parts of the till the restaurant has. A switch shows its new place at once; the till follows when the server
 * has it.
 */
export function useBusinessFeatures() {
  const [isHere] = useState(sameRestaurant);
  const features = useStore(businessStore, (state) => state.features);
  const draft = useDraftOf<BusinessFeatures>(
    features,
    {
      get: () => businessStore.getState().features,
      change: (update) => {
        const { features: current, applyFeaturesUpdate } = businessStore.getState();
        if (isHere()) applyFeaturesUpdate(update(current));
      },
    },
    {
      save: async (wanted, before) => {
        const changes = changedFields(before, wanted);
        const answer = await updateBusinessFeatures(changes);
        if (changes.delivery && !answer.features.delivery)
          toast(tr("La livraison est désactivée pour cet établissement par la plateforme."), "info");
        return answer.features;
      },
      onRefused: refusal("SalesSettings:update", tr("Impossible d'enregistrer ce réglage")),
    },
  );

  return {
    features: draft.values ?? features,
    update: (patch: Partial<BusinessFeatures>) => void draft.apply(patch),
    /** This till keeps its own choice, whatever becomes of the server's copy. */
    updateAutoPreparation: (enabled: boolean) =>
      void businessStore.getState().setAutoPreparation(enabled).catch(sayNotSaved),
  };
}

export type BusinessFeaturesDraft = ReturnType<typeof useBusinessFeatures>;
