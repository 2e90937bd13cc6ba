/*
 * Registers the back-office endpoints for self-order kiosks: locking and restarting them, pairing
 * codes, profiles, the slide carousel, pilot settings and display config. The zod schemas describe
 * the bodies, and the handlers then read and write records and settings under the caller's
 * restaurant id. Kiosk and profile records pass through an answer function on their way out, which
 * drops internal fields or turns kiosk ids into names. The fleet's clock is handed to api.atStart
 * as a callback.
 */
import { randomInt } from "node:crypto";
import { z } from "zod";
import type { RouteFamily } from "../kernel/api";
import { editOf, patchOver } from "../kernel/edits";
import { ApiError } from "../kernel/errors";
import {
  isReachable,
  type KioskRecord,
  kioskKind,
  kioskPilot,
  saveKioskPilot,
  startKioskClock,
  steerByHand,
} from "../kiosks/fleet";
import { mergedSlides } from "../kiosks/slides";
import { clock, id, ids, image, text } from "../menu/fields";
import { kioskConfig, saveKioskConfig } from "../settings/kioskConfig";

interface KioskProfileRecord {
  id: string;
  name: string;
  hoursFrom: string | null;
  hoursTo: string | null;
  serviceModes: { dineIn: boolean; takeaway: boolean };
  hiddenCategoryIds: string[];
  flow: { upsell: boolean; loyalty: boolean };
  kioskIds: string[];
  createdAt: string;
}

interface PairingCodeRecord {
  id: string;
  code: string;
  expiresAt: string;
  createdAt: string;
}

/**
 * The name is trimmed before its length is checked, so a name made of spaces is refused. Turning
 * off both service modes is refused too, as such a profile could take no order.
 */
const profileFields = z.object({
  name: z.string().trim().min(1).max(60),
  hoursFrom: clock,
  hoursTo: clock,
  serviceModes: z
    .object({ dineIn: z.boolean(), takeaway: z.boolean() })
    .refine(({ dineIn, takeaway }) => dineIn || takeaway, "un mode de service au moins"),
  hiddenCategoryIds: ids,
  flow: z.object({ upsell: z.boolean(), loyalty: z.boolean() }),
});

const slide = z.object({
  id,
  kicker: text(30),
  title: z.string().trim().min(1).max(60),
  text: text(140),
  meta: text(40),
  image,
  enabled: z.boolean(),
});
const MAX_SLIDES = 8;
const carousel = z.object({
  slides: z.array(slide).max(MAX_SLIDES),
  seconds: z.union([3, 4, 6, 8, 10, 15].map((seconds) => z.literal(seconds))),
});
const CAROUSEL = "kiosk-slides";
const NO_CAROUSEL: z.infer<typeof carousel> = { slides: [], seconds: 6 };

/**
 * Null is a value of its own here. The route makes the fields partial, so a field left out and a
 * field sent as null reach saveKioskPilot as different things.
 */
const pilot = z.object({
  pauseMessage: text(160).nullable(),
  autoResumeMinutes: z.union([5, 10, 15, 30, 60].map((minutes) => z.literal(minutes))).nullable(),
  autoPauseThreshold: z.union([5, 8, 12, 20, 30].map((orders) => z.literal(orders))).nullable(),
});

const display = z
  .object({
    primaryColor: text(40).nullable(),
    secondaryColor: text(40).nullable(),
    font: text(100).nullable(),
    attractVideo: text(2000).nullable(),
    attractScreens: z.array(text(2000)).max(50),
    idleTimeout: z.int().min(0).max(3600),
    attractTitle: text(120).nullable(),
    attractSubtitle: text(160).nullable(),
    attractButtonText: text(60).nullable(),
    attractContentPosition: z.enum(["top", "center", "bottom"]),
    kioskProductColumns: z.union([0, 2, 3, 4, 5, 6].map((columns) => z.literal(columns))),
    kioskOptionColumns: z.union([2, 3, 4, 5, 6].map((columns) => z.literal(columns))),
    kioskOptionImageFit: z.enum(["contain", "cover"]),
    buttonRadius: z.enum(["square", "rounded", "pill"]),
  })
  .partial();

/**
 * Ten minutes, or 600,000 ms: a code made at 10:00 carries 10:10 as its expiry.
 */
const PAIRING_MS = 10 * 60_000;
/** Without the letters and digits that people take for one another. */
const PAIRING_SIGNS = "ABCDEFGHJKMNPQRSTUVWXYZ23456789";
/**
 * randomInt excludes its upper bound, so with 31 signs the index runs from 0 to 30 and cannot fall
 * outside the string.
 */
const newPairingCode = () => Array.from({ length: 6 }, () => PAIRING_SIGNS[randomInt(PAIRING_SIGNS.length)]).join("");

const STEERS = { permission: ["manage_kiosk", "manage_devices"] } as const;

/** The restaurant's self-order kiosks: their fleet, what they offer and what they show. */
export const kioskRoutes: RouteFamily = (api, context) => {
  const { store } = context;
  const kiosks = kioskKind(store);
  const profiles = store.kind<KioskProfileRecord>("kiosk-profile", { label: "Profil" });
  const pairingCodes = store.kind<PairingCodeRecord>("pairing-code", { ref: ({ code }) => code });
  api.atStart(() => startKioskClock(context));

  // The three renamed fields are pulled out so that the rest object lacks them. A new internal
  // field on KioskRecord would reach the client unless it is added here.
  const kioskAnswer = ({
    lockedAt: _lockedAt,
    restartAskedAt: _restart,
    isRushAccepted: _accepted,
    ...kiosk
  }: KioskRecord) => kiosk;
  // A profile stores bare kiosk ids. An id that no longer finds a kiosk is skipped: with ids a and
  // b and only a known, the answer lists a alone.
  const profileAnswer = (restaurantId: string, { kioskIds, ...profile }: KioskProfileRecord) => ({
    ...profile,
    kiosks: kioskIds
      .flatMap((kioskId) => kiosks.find(restaurantId, kioskId) ?? [])
      .map(({ id: kioskId, name }) => ({ id: kioskId, name })),
  });

  api.get("/api/admin/kiosks", STEERS, ({ restaurantId }) => ({ kiosks: kiosks.list(restaurantId).map(kioskAnswer) }));

  // Registers two routes that differ in the flag given to steerByHand.
  for (const [action, locked] of [
    ["lock", true],
    ["unlock", false],
  ] as const) {
    api.post(`/api/admin/kiosks/:id/${action}`, STEERS, ({ restaurantId, params, now }) => ({
      kiosk: kioskAnswer(kiosks.put(restaurantId, steerByHand(kiosks.get(restaurantId, params.id ?? ""), locked, now))),
    }));
  }

  api.post("/api/admin/kiosks/:id/restart", STEERS, ({ restaurantId, params, now }) => {
    const kiosk = kiosks.patch(restaurantId, params.id ?? "", { restartAskedAt: now.toISOString() });
    // The restart is just a time noted on the record. When the kiosk cannot be reached at this
    // moment, queued tells the caller that the request is waiting.
    return { success: true, queued: !isReachable(kiosk, now) };
  });

  api.put(
    "/api/admin/kiosks/:id/feature-flags",
    { ...STEERS, body: z.object({ cardPayment: z.boolean() }) },
    ({ restaurantId, params, body }) => {
      const kiosk = kiosks.get(restaurantId, params.id ?? "");

      // The stored flags are spread first, so changing cardPayment leaves the kiosk's other flags
      // as they were.
      return {
        kiosk: kioskAnswer(kiosks.put(restaurantId, { ...kiosk, featureFlags: { ...kiosk.featureFlags, ...body } })),
      };
    },
  );

  api.post("/api/admin/pairing-codes", STEERS, ({ restaurantId, now }) => {
    // Expired codes are cleared when a new one is asked for. A code expiring exactly now goes too,
    // while one with time left stays usable beside the new one.
    for (const old of pairingCodes.list(restaurantId))
      if (Date.parse(old.expiresAt) <= now.getTime()) pairingCodes.remove(restaurantId, old.id);
    const { code, expiresAt } = pairingCodes.create(restaurantId, {
      code: newPairingCode(),
      expiresAt: new Date(now.getTime() + PAIRING_MS).toISOString(),
      createdAt: now.toISOString(),
    });

    return { pairingCode: { code, expiresAt } };
  });

  api.get("/api/admin/kiosk-profiles", STEERS, ({ restaurantId }) => ({
    profiles: profiles.list(restaurantId).map((profile) => profileAnswer(restaurantId, profile)),
  }));

  // A new profile starts without kiosks: profileFields has no kioskIds, and they are assigned
  // through the /kiosks route below.
  api.post("/api/admin/kiosk-profiles", { ...STEERS, body: profileFields }, ({ restaurantId, body, now }) => ({
    profile: profileAnswer(
      restaurantId,
      profiles.create(restaurantId, { ...body, kioskIds: [], createdAt: now.toISOString() }),
    ),
  }));

  api.put(
    "/api/admin/kiosk-profiles/:id",
    { ...STEERS, body: editOf(profileFields) },
    ({ restaurantId, params, body }) => ({
      profile: profileAnswer(restaurantId, patchOver(profiles, restaurantId, params.id, body)),
    }),
  );

  api.put(
    "/api/admin/kiosk-profiles/:id/kiosks",
    { ...STEERS, body: editOf(z.object({ kioskIds: ids })) },
    ({ restaurantId, params, body }) => ({
      profile: profileAnswer(restaurantId, patchOver(profiles, restaurantId, params.id, body)),
    }),
  );

  api.delete("/api/admin/kiosk-profiles/:id", STEERS, ({ restaurantId, params }) => {
    profiles.remove(restaurantId, params.id ?? "");
    return { success: true };
  });

  api.get("/api/admin/kiosk-slides", STEERS, ({ restaurantId }) => store.setting(restaurantId, CAROUSEL, NO_CAROUSEL));
  api.put("/api/admin/kiosk-slides", { ...STEERS, body: editOf(carousel) }, ({ restaurantId, body }) => {
    const known = store.setting(restaurantId, CAROUSEL, NO_CAROUSEL);
    // The merge takes the slides the edit started from, the slides sent and the slides stored now.
    // Without startedFrom, the stored slides stand in as the starting point. A body without slides
    // leaves the stored ones alone.
    const slides = body.slides
      ? mergedSlides(body.startedFrom?.slides ?? known.slides, body.slides, known.slides)
      : known.slides;

    // The schema limits what one person sends, but the merge can exceed it: eight slides sent plus
    // one kept from a colleague make nine. Throwing here leaves the stored carousel untouched.
    if (slides.length > MAX_SLIDES)
      throw new ApiError(
        409,
        "CAROUSEL_FULL",
        "Avec les diapositives qu'un collègue vient d'ajouter, le carrousel en contiendrait plus de 8.",
      );
    return store.saveSetting(restaurantId, CAROUSEL, { slides, seconds: body.seconds ?? known.seconds });
  });

  api.get("/api/admin/kiosk-pilot", STEERS, ({ restaurantId }) => ({ settings: kioskPilot(store, restaurantId) }));
  api.put("/api/admin/kiosk-pilot", { ...STEERS, body: pilot.partial() }, ({ restaurantId, body }) => ({
    settings: saveKioskPilot(store, restaurantId, body),
  }));

  api.get("/api/admin/config", { permission: "anybody" }, ({ restaurantId }) => ({
    config: kioskConfig(store, restaurantId),
  }));
  api.put(
    "/api/admin/config",
    { permission: ["manage_kiosk", "manage_devices", "access_settings"], body: display },
    ({ restaurantId, body, emit }) => {
      // Saved before the event goes out, so a screen that reloads on menu:updated finds the new
      // config.
      const config = saveKioskConfig(store, restaurantId, body);
      emit("menu:updated", {});
      return { config };
    },
  );
};
