import { useEffect, useState } from "react";
import { getClient } from "@/core/http/client";
import type { Edit } from "@/core/lib/edits";
import { toNumber, withNumbers } from "@/core/lib/json";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import { ADMIN_CACHES, readAdminCache, writeAdminCache } from "./adminCache";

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

async function remembered(answer: Promise<{ data: MenuSettings }>): Promise<MenuSettings> {
  const isOurs = sameRestaurant();
  const { data: settings } = await answer;
  const data = {
    ...withNumbers(settings, "defaultVatRate"),
    vatRates: settings.vatRates.map((rate) => toNumber(rate)),
  };

  if (isOurs()) writeAdminCache(ADMIN_CACHES.menuSettings, data);
  return data;
}

export const fetchMenuSettings = (): Promise<MenuSettings> => remembered(getClient().get<MenuSettings>(PATH));

export const saveMenuSettings = (settings: Edit<MenuSettings>): Promise<MenuSettings> =>
  remembered(getClient().put<MenuSettings>(PATH, settings));

/** What a product is taxed at that names no rate, as far as this till knows. */
export const usualVatRate = (): number =>
  readAdminCache(ADMIN_CACHES.menuSettings, DEFAULT_MENU_SETTINGS).defaultVatRate;

/**
 * The restaurant's rates, first as last seen here: a product made without the server must not be sold at the rate of
 * another country. Undefined where they were never read.
 */
export function useMenuVatSettings(): MenuSettings | undefined {
  const [settings, setSettings] = useState(() =>
    readAdminCache<MenuSettings | undefined>(ADMIN_CACHES.menuSettings, undefined),
  );

  useEffect(() => {
    let isGone = false;
    fetchMenuSettings().then(
      (loaded) => void (isGone || setSettings(loaded)),
      // Those of the last time serve as well.
      () => undefined,
    );

    return () => {
      isGone = true;
    };
  }, []);
  return settings;
}
