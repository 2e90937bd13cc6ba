import { useEffect, useState } from "react";
import { getClient } from "@/core/http/client";

export interface MenuSettings {
  /** The VAT percentages that the editors offer. */
  vatRates: number[];
  defaultVatRate: number;
  country?: string;
  autoRestock?: "OFF" | "DAILY";
}

/** What the editors use until the server has told its own, or when it cannot. */
export const DEFAULT_MENU_SETTINGS: MenuSettings = { vatRates: [5.5, 10, 20], defaultVatRate: 10 };

const PATH = "/api/admin/settings/menu";

export const fetchMenuSettings = async (): Promise<MenuSettings> => (await getClient().get<MenuSettings>(PATH)).data;

export const saveMenuSettings = async (settings: Partial<MenuSettings>): Promise<MenuSettings> => (await getClient().put<MenuSettings>(PATH, settings)).data;

/** The restaurant's rates; undefined until they are known, or while they cannot be read. */
export function useMenuVatSettings(): MenuSettings | undefined {
  const [settings, setSettings] = useState<MenuSettings>();
  useEffect(() => {
    let isGone = false;
    fetchMenuSettings().then(
      (loaded) => void (isGone || setSettings(loaded)),
      // The usual rates serve as well.
      () => undefined,
    );
    return () => {
      isGone = true;
    };
  }, []);
  return settings;
}
