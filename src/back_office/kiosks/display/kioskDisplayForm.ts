import { getClient } from "@/core/http/client";
import { withStart } from "@/core/lib/edits";
import { isMissing } from "@/core/lib/json";
import { tr } from "@/i18n";

export const KIOSK_PRODUCT_COLUMNS = [0, 2, 3, 4, 5, 6] as const;
export const KIOSK_OPTION_COLUMNS = [2, 3, 4, 5, 6] as const;
const POSITIONS = ["bottom", "center", "top"] as const;
const IMAGE_FITS = ["contain", "cover"] as const;
const BUTTON_SHAPES = ["rounded", "pill", "square"] as const;

/** How the kiosks look, as the server keeps it. */
export type KioskConfig = Readonly<Record<string, unknown>>;

export interface KioskDisplayForm {
  /** Seconds, as typed. */
  idleTimeout: string;
  attractTitle: string;
  attractSubtitle: string;
  attractButtonText: string;
  attractContentPosition: (typeof POSITIONS)[number];
  kioskProductColumns: (typeof KIOSK_PRODUCT_COLUMNS)[number];
  kioskOptionColumns: (typeof KIOSK_OPTION_COLUMNS)[number];
  kioskOptionImageFit: (typeof IMAGE_FITS)[number];
  buttonRadius: (typeof BUTTON_SHAPES)[number];
}

const PATH = "/api/admin/config";
export const fetchKioskConfig = async (): Promise<KioskConfig> =>
  (await getClient().get<{ config: KioskConfig }>(PATH)).data.config;
export const saveKioskConfig = async (body: KioskConfig): Promise<KioskConfig> =>
  (await getClient().put<{ config: KioskConfig }>(PATH, body)).data.config;

export const pickAllowed = <Value extends string | number>(
  value: unknown,
  allowed: readonly Value[],
  fallback: Value,
): Value => allowed.find((candidate) => candidate === value) ?? fallback;

const textOf = (value: unknown) => (isMissing(value) ? "" : String(value));
const numberOf = (value: unknown) => (isMissing(value) ? undefined : Number(value));

export const kioskDisplayDraft = (config: KioskConfig): KioskDisplayForm => ({
  idleTimeout: textOf(config.idleTimeout ?? 30),
  attractTitle: textOf(config.attractTitle),
  attractSubtitle: textOf(config.attractSubtitle),
  attractButtonText: textOf(config.attractButtonText),
  attractContentPosition: pickAllowed(config.attractContentPosition, POSITIONS, "bottom"),
  kioskProductColumns: pickAllowed(numberOf(config.kioskProductColumns), KIOSK_PRODUCT_COLUMNS, 0),
  kioskOptionColumns: pickAllowed(numberOf(config.kioskOptionColumns), KIOSK_OPTION_COLUMNS, 5),
  kioskOptionImageFit: pickAllowed(config.kioskOptionImageFit, IMAGE_FITS, "contain"),
  buttonRadius: pickAllowed(config.buttonRadius, BUTTON_SHAPES, "rounded"),
});

export function parseIdleTimeout(text: string): number | undefined {
  const digits = text.trim();
  return /^\d{1,4}$/.test(digits) && Number(digits) <= 3600 ? Number(digits) : undefined;
}

export const validateKioskDisplayForm = ({ idleTimeout }: KioskDisplayForm): string | undefined =>
  parseIdleTimeout(idleTimeout) === undefined
    ? tr("Le délai de veille doit être un nombre de secondes entre 0 et 3600.")
    : undefined;

export function isKioskDisplayDirty(form: KioskDisplayForm, config: KioskConfig): boolean {
  const saved = kioskDisplayDraft(config);

  return Object.entries(form).some(
    ([key, value]) => String(value).trim() !== String(saved[key as keyof KioskDisplayForm]).trim(),
  );
}

/** Colours, font and pictures are not edited here: they go back as they were read. */
const fieldsOf = (
  { primaryColor = null, secondaryColor = null, font, attractVideo = null, attractScreens }: KioskConfig,
  form: KioskDisplayForm,
): KioskConfig => ({
  primaryColor,
  secondaryColor,
  ...(isMissing(font) ? {} : { font }),
  attractVideo,
  ...(Array.isArray(attractScreens) ? { attractScreens } : {}),
  ...form,
  idleTimeout: parseIdleTimeout(form.idleTimeout),
  attractTitle: form.attractTitle.trim() || null,
  attractSubtitle: form.attractSubtitle.trim() || null,
  attractButtonText: form.attractButtonText.trim() || null,
});

export const kioskDisplayPayload = (config: KioskConfig, form: KioskDisplayForm): KioskConfig =>
  withStart(fieldsOf(config, form), fieldsOf(config, kioskDisplayDraft(config)));
