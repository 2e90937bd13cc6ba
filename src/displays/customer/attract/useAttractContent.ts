import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { getClient } from "@/core/http/client";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { authStore } from "@/core/session/authStore";
import { type AttractContent, attractContentFromMenu } from "./attractContent";

const REFRESH_MS = 15 * 60_000;

/** A logo that cannot be shown would leave a broken picture in the header for hours. */
const canLoad = (src: string): Promise<boolean> =>
  new Promise((resolve) => {
    const probe = new Image();
    probe.addEventListener("load", () => resolve(true));
    probe.addEventListener("error", () => resolve(false));
    probe.src = src;
  });

/** The restaurant's welcome, fresh every quarter of an hour. */
export function useAttractContent(): AttractContent | undefined {
  const restaurantId = useStore(authStore, (state) => state.user?.restaurantId);
  const [known, setKnown] = useState<{ restaurantId: string; content: AttractContent }>();
  useEffect(() => {
    if (!restaurantId) return undefined;

    let isCurrent = true;

    const load = async () => {
      try {
        const { data } = await getClient().get<unknown>(`/api/menu/${restaurantId}`);
        const content = attractContentFromMenu(data, resolveApiImageUrl);
        if (!isCurrent) return;

        // The same welcome again must not start its slides anew.
        setKnown((current) =>
          JSON.stringify(current) === JSON.stringify({ restaurantId, content }) ? current : { restaurantId, content },
        );
        if (!content.logo || (await canLoad(content.logo)) || !isCurrent) return;

        const { logo, ...withoutLogo } = content;
        setKnown((current) => (current?.content.logo === logo ? { restaurantId, content: withoutLogo } : current));
      } catch {
        // Customers need not know: the last welcome stays.
      }
    };

    void load();
    const refresh = setInterval(() => void load(), REFRESH_MS);

    return () => {
      isCurrent = false;
      clearInterval(refresh);
    };
  }, [restaurantId]);
  return known && known.restaurantId === restaurantId ? known.content : undefined;
}
