/*
 * Holds the campaign data and rules behind the composer and the list: reading, previewing,
 * sending, validating and counting text messages. Sending is built to survive a lost answer. The
 * attempt is booked under one fixed name together with the number of campaigns on screen, and the
 * server's list can be searched for the campaign. Loading the list reports its length to that same
 * entry, so listing and sending work as a pair.
 */
import { knowsAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { OutcomeUnknown } from "@/core/http/doOnce";
import { failedAnswer, mayHaveBeenDone } from "@/core/http/failures";
import { findsNewRecord } from "@/core/http/newRecord";
import { bookOnce, endEntry } from "@/core/http/writeOnce";
import { asList, asRecord, asText, toNumber } from "@/core/lib/json";
import { tr } from "@/i18n";
import type { CustomerSegment } from "../list/segments";

const CAMPAIGNS = "/api/admin/campaigns";
/** What a campaign whose answer was lost is kept under. */
const ABOUT = "campaign";

export type CampaignChannel = "EMAIL" | "SMS";

export interface Campaign {
  id: string;
  name: string;
  channel: CampaignChannel;
  /**
   * A plain string, unlike in the form, so a campaign may carry a segment this program does not
   * know.
   */
  segment: string;
  sentCount: number;
  failedCount: number;
  sentAt: string;
}

export interface CampaignForm {
  name: string;
  channel: CampaignChannel;
  segment: CustomerSegment;
  subject: string;
  message: string;
}

export type ChannelAvailability = Record<"email" | "sms", boolean>;

export const CAMPAIGN_FORM_DEFAULTS: Readonly<CampaignForm> = {
  name: "",
  channel: "EMAIL",
  segment: "all",
  subject: "",
  message: "",
};
export const CAMPAIGN_MESSAGE_MAX = 1000;

/**
 * Labels are functions so that translation happens when they are shown, in the language of that
 * moment.
 */
export const CAMPAIGN_SEGMENTS: ReadonlyArray<{ id: CustomerSegment; label: () => string }> = [
  { id: "all", label: () => tr("Tous les clients") },
  { id: "new", label: () => tr("Nouveaux") },
  { id: "occasional", label: () => tr("Occasionnels") },
  { id: "regular", label: () => tr("Réguliers") },
  { id: "inactive", label: () => tr("Inactifs") },
];

/**
 * An unknown id is shown as it is rather than left blank.
 */
export const campaignSegmentLabel = (id: string): string =>
  CAMPAIGN_SEGMENTS.find((segment) => segment.id === id)?.label() ?? id;

export const CAMPAIGN_CHANNEL_LABELS: Readonly<Record<CampaignChannel, () => string>> = {
  EMAIL: () => tr("E-mail"),
  SMS: () => "SMS",
};

/**
 * Kept apart from `listCampaigns` because sending also reads the list to look for its campaign.
 * That read is not shown to the user and must not touch the booked entry.
 */
const readCampaigns = async (): Promise<Campaign[]> =>
  asList(asRecord((await getClient().get<unknown>(CAMPAIGNS)).data).data) as Campaign[];

/** What was sent so far. Whoever has seen the list knows whether the last campaign is in it. */
export async function listCampaigns(): Promise<Campaign[]> {
  const campaigns = await readCampaigns();
  // Comes after the read, so a failed load leaves the entry alone.
  endEntry(ABOUT, campaigns.length);
  return campaigns;
}

export async function fetchCampaignChannels(): Promise<ChannelAvailability> {
  const { email, sms } = asRecord((await getClient().get<unknown>(`${CAMPAIGNS}/channels`)).data);
  // Only a real `true` counts; a missing field or the string "true" leaves the channel
  // unavailable.
  return { email: email === true, sms: sms === true };
}

export async function previewCampaignRecipients(channel: CampaignChannel, segment: string): Promise<number> {
  const { data } = await getClient().post<unknown>(`${CAMPAIGNS}/preview`, { channel, segment });
  return toNumber(asRecord(data).recipients);
}

/**
 * Sends a campaign. `listed` is how many the screen shows: until it shows another number, the same again is the same
 * campaign.
 */
export async function createCampaign(
  { name, channel, segment, subject, message }: CampaignForm,
  listed: number,
): Promise<Campaign> {
  // Name and channel from here are what the search in the list compares, so the trimmed name must
  // be the one sent: " Rentrée " goes out as "Rentrée" and is found as such. A subject typed
  // before switching to SMS stays in the form but is not sent.
  const body = {
    name: name.trim(),
    channel,
    segment,
    message: message.trim(),
    ...(channel === "EMAIL" ? { subject: subject.trim() } : {}),
  };
  // One that is not listed may still be going out, message by message.
  const plan = findsNewRecord(
    readCampaigns,
    (sent) => sent.name === body.name && sent.channel === channel,
    (data) => (data ? { data } : Promise.reject(new OutcomeUnknown())),
  );

  // The campaign sits under `data`. One found in the list is wrapped the same way above, so both
  // paths are unpacked alike; if none is found, `OutcomeUnknown` is raised.
  return asRecord(await bookOnce(CAMPAIGNS, body, { about: ABOUT, shown: listed }, plan)).data as Campaign;
}

export function campaignFailureText(error: unknown): string {
  const said = asText(failedAnswer(error).body.message);
  if (said) return said;
  // A plain failure is claimed only when the sending cannot have happened. Otherwise the text
  // depends on `knowsAdditions()`: either a repeat is announced as harmless, or the user is told
  // to check the list first.
  if (!(error instanceof OutcomeUnknown || mayHaveBeenDone(error))) return tr("Envoi impossible");

  return knowsAdditions()
    ? tr("Le serveur n'a pas répondu. Envoyez à nouveau : la campagne ne partira qu'une fois.")
    : tr(
        "Le serveur n'a pas répondu : la campagne est peut-être partie. Vérifiez la liste des campagnes avant de la renvoyer.",
      );
}

/**
 * Returns the first problem only, in the order of the fields, or null when there is none. Texts
 * made of spaces count as empty.
 */
export function validateCampaignDraft(
  { name, channel, subject, message }: CampaignForm,
  recipients: number | null,
): string | null {
  if (!name.trim()) return tr("Donne un nom à la campagne.");
  if (channel === "EMAIL" && !subject.trim()) return tr("Ajoute un objet à l’e-mail.");
  if (!message.trim()) return tr("Écris le message.");
  if (message.length > CAMPAIGN_MESSAGE_MAX)
    return tr("Le message dépasse {{p0}} caractères.", { p0: CAMPAIGN_MESSAGE_MAX });
  // Null, a count not known yet, passes; only a known 0 stops the sending.
  return recipients === 0 ? tr("Aucun client à contacter pour ce segment (consentement et coordonnées requis).") : null;
}

// The alphabet of text messages. Any other character makes the whole message twice as long.
const SHORT = new Set(
  "@£$¥èéùìòÇ\nØø\rÅåΔ_ΦΓΛΩΠΨΣΘΞÆæßÉ !\"#¤%&'()*+,-./0123456789:;<=>?¡ABCDEFGHIJKLMNOPQRSTUVWXYZÄÖÑÜ§¿abcdefghijklmnopqrstuvwxyzäöñüà",
);
/**
 * Characters that take two places each in a short-alphabet message, so 80 euro signs fill the 160
 * places of a single one.
 */
const TWO_LONG = new Set("^{}\\[~]|€\f");

/** How many messages are billed. Where one is not enough, each part gives a few characters up to be joined. */
export function countSmsSegments(text: string): number {
  const characters = [...text];
  const isShort = characters.every((character) => SHORT.has(character) || TWO_LONG.has(character));
  // Outside the short alphabet `text.length` is used and not the number of characters, so an emoji
  // made of two UTF-16 units counts as 2.
  const length = isShort
    ? characters.reduce((sum, character) => sum + (TWO_LONG.has(character) ? 2 : 1), 0)
    : text.length;
  const [alone, joined] = isShort ? [160, 153] : [70, 67];
  // Empty text gives 0. With the short alphabet 160 places give 1 and 161 give ceil(161 / 153) =
  // 2; otherwise 70 give 1 and 71 give ceil(71 / 67) = 2.
  return length <= alone ? Math.min(1, length) : Math.ceil(length / joined);
}
