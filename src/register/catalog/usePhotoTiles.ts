import { useMemo } from "react";
import { useStore } from "zustand";
import { flattenCategories, type MenuCategory } from "@/core/menu/menu";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";

/**
 * Whether tiles leave room for a picture, in which an article without one has its name. Where none has one, text tiles
 * say the names as large on half the room. The whole menu decides: by category, the tiles would change their size with
 * every tab. While it is not known, the setting does.
 */
export function usePhotoTiles(menu: readonly MenuCategory[]): boolean {
  const isWanted = useStore(deviceSettingsStore, (state) => state.showProductImages);
  const hasPhotos = useMemo(
    () => menu.length === 0 || flattenCategories(menu).some(({ items }) => items.some(({ image }) => image)),
    [menu],
  );

  return isWanted && hasPhotos;
}
