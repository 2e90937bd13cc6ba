import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { asRecord, asText, isRecord, toNumber } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { signedInRestaurant } from "@/core/session/authStore";
import { onLogout } from "@/core/session/restaurantSession";
import type { OpeningHoursWeek } from "@/core/time/openingHours";
import { type Currency, getCurrency, setCurrency, tr } from "@/i18n";
import { type BusinessFeatures, normalizeFeatures } from "./features";
import { getTaxContext, setTaxContext } from "./taxContext";

export type OpeningHours = Partial<OpeningHoursWeek>;

export interface BusinessState {
  businessType: string;
  label: string;
  features: BusinessFeatures;
  /** A configuration is in force: the server's, or the copy kept on this device. */
  isLoaded: boolean;
  /** The configuration came from the server since the application started. */
  isFresh: boolean;
  isLoading: boolean;
  loadError: string | null;
  currency: Currency;
  timeZone: string;
  /** Minute after midnight at which the business day starts. */
  dayStartMinutes: number;
  openingHours: OpeningHours | null;
  loadConfig: () => Promise<void>;
  /** The new value holds on this till at once; rejects when the server did not take it. */
  setAutoPreparation: (enabled: boolean) => Promise<void>;
  applyFeaturesUpdate: (changes: Partial<BusinessFeatures>) => void;
  /** What the server says of money, taxes, time or hours. */
  applyConfig: (config: Record<string, unknown>) => void;
}

const CONFIG_KEY = "business_config";
const AUTO_PREPARATION_KEY = "business_auto_preparation";

const readAutoPreparation = (): boolean | undefined => {
  const stored = storage.get(AUTO_PREPARATION_KEY);
  if (stored === "true") return true;
  return stored === "false" ? false : undefined;
};

const withAutoPreparation = (features: BusinessFeatures, value: boolean | undefined): BusinessFeatures =>
  value === undefined ? features : { ...features, autoPreparation: value };

async function readShellAutoPreparation(): Promise<boolean | undefined> {
  try {
    const value = asRecord(await getDesktopShell()?.config?.read()).autoPreparationEnabled;
    return typeof value === "boolean" ? value : undefined;
  } catch (error) {
    reportError("businessStore:readShellAutoPreparation", error);
    return undefined;
  }
}

async function writeShellAutoPreparation(value: boolean | null): Promise<void> {
  try {
    await getDesktopShell()?.config?.write({ autoPreparationEnabled: value });
  } catch (error) {
    reportError("businessStore:writeShellAutoPreparation", error);
  }
}

/** The till keeps its own choice; the shell's and the server's count only until it has one. */
async function inForce(features: BusinessFeatures): Promise<BusinessFeatures> {
  const own = readAutoPreparation();
  if (own !== undefined) return withAutoPreparation(features, own);
  return withAutoPreparation(features, await readShellAutoPreparation());
}

type Described = Pick<BusinessState, "businessType" | "label" | "features">;

const describe = (config: Record<string, unknown>): Described => ({
  businessType: asText(config.businessType) || "RESTAURANT",
  label: asText(config.label) || tr("Restaurant"),
  features: normalizeFeatures(config.features),
});

type Clock = Pick<BusinessState, "timeZone" | "dayStartMinutes" | "openingHours">;

const clockOf = (config: Record<string, unknown>): Clock => ({
  timeZone: asText(config.timeZone) || "Europe/Paris",
  dayStartMinutes: toNumber(config.dayStartMinutes),
  openingHours: isRecord(config.openingHours) ? (config.openingHours as OpeningHours) : null,
});

/** Also the clock: a till that starts without its server would offer the menus of another hour. */
function readCopy(): (Described & Clock) | null {
  const text = storage.get(CONFIG_KEY);
  if (text === null) return null;

  try {
    const copy: unknown = JSON.parse(text);
    if (!isRecord(copy)) throw new Error("business_config is not an object");
    return { ...describe(copy), ...clockOf(copy) };
  } catch (error) {
    reportError("businessStore:getInitialState", error);
    return null;
  }
}

function initialState() {
  const copy = readCopy();
  const described = copy ?? { ...describe({}), ...clockOf({}) };

  return {
    ...described,
    features: withAutoPreparation(described.features, readAutoPreparation()),
    isLoaded: copy !== null,
  };
}

/** Money and taxes are also read outside this store. */
function inForceHere(config: Record<string, unknown>): Clock & Pick<BusinessState, "currency"> {
  setCurrency(config.currency);
  setTaxContext(config);
  return { currency: getCurrency(), ...clockOf(config) };
}

/** What the restaurant is and offers. Readable at once after a restart, server or not. */
export const businessStore = createStore<BusinessState>()((set, get) => {
  let latestLoad = 0;
  let news = 0;

  const keepCopy = () => {
    const { businessType, label, features, timeZone, dayStartMinutes, openingHours } = get();
    storage.setJson(CONFIG_KEY, { businessType, label, features, timeZone, dayStartMinutes, openingHours });
  };

  const persist = () => {
    const { features } = get();
    keepCopy();
    storage.set(AUTO_PREPARATION_KEY, String(features.autoPreparation));
    void writeShellAutoPreparation(features.autoPreparation);
  };

  return {
    ...initialState(),
    isFresh: false,
    isLoading: false,
    loadError: null,
    currency: getCurrency(),

    loadConfig: async () => {
      if (get().isLoading) return;

      const load = ++latestLoad;
      const newsBefore = news;
      const restaurantId = signedInRestaurant();
      const hasMovedOn = () => restaurantId !== undefined && signedInRestaurant() !== restaurantId;
      set({ isLoading: true, loadError: null });

      try {
        const { data } = await getClient().get("/api/admin/settings/business-config");
        const config = asRecord(asRecord(data).data);
        const described = describe(config);
        const features = hasMovedOn() ? described.features : await inForce(described.features);

        // One restaurant's flags must never land in another's till.
        if (hasMovedOn()) {
          if (load === latestLoad) set({ isLoading: false });
          return;
        }

        // News that came meanwhile may be newer than this answer.
        const hasNews = newsBefore !== news;
        if (!hasNews) set(inForceHere(config));
        set({ ...described, features, isLoaded: true, isFresh: true, isLoading: false });
        persist();
        if (hasNews) await get().loadConfig();
      } catch (error) {
        if (hasMovedOn()) {
          if (load === latestLoad) set({ isLoading: false });
          return;
        }

        if (!get().isLoaded) {
          reportError("businessStore:loadConfig", error);
          set({ isLoading: false, loadError: tr("Impossible de charger la configuration du restaurant.") });
          return;
        }

        const shellValue = await readShellAutoPreparation();
        if (load !== latestLoad) return;

        if (shellValue !== undefined && !hasMovedOn()) {
          set({ features: withAutoPreparation(get().features, shellValue) });
          persist();
        }

        set({ isLoading: false });
      }
    },

    setAutoPreparation: async (enabled) => {
      const restaurantId = signedInRestaurant();
      set({ features: { ...get().features, autoPreparation: enabled } });
      persist();

      try {
        const { data } = await getClient().put("/api/admin/settings/business-features", {
          features: { autoPreparation: enabled },
        });

        if (signedInRestaurant() !== restaurantId) return;

        const described = describe(asRecord(asRecord(data).data));
        set({
          ...described,
          features: { ...described.features, autoPreparation: enabled },
          isLoaded: true,
          isFresh: true,
        });
        persist();
      } catch (error) {
        reportError("businessStore:setAutoPreparation:sync", error);
        throw error;
      }
    },

    applyFeaturesUpdate: (changes) => {
      const features = normalizeFeatures({ ...get().features, ...changes });
      set({ features: withAutoPreparation(features, readAutoPreparation()), isLoaded: true });
      persist();
    },

    applyConfig: (changes) => {
      news += 1;
      const { currency, timeZone, dayStartMinutes, openingHours } = get();
      set(inForceHere({ currency, timeZone, dayStartMinutes, openingHours, ...getTaxContext(), ...changes }));
      if (get().isLoaded) keepCopy();
    },
  };
});

onLogout(() => {
  storage.remove(CONFIG_KEY);
  storage.remove(AUTO_PREPARATION_KEY);
  void writeShellAutoPreparation(null);
  businessStore.setState({ ...describe({}), isLoaded: false, isFresh: false, isLoading: false, loadError: null });
});
