/*
 * Lets the user write a campaign, see how many customers it would reach, and send it. The whole
 * draft is one form object; channel and segment also form the key under which the recipient count
 * is loaded, so changing either asks for a new count. The draft and that count are validated at
 * each render, and the result drives both the error line and the send button. Sending goes to
 * `createCampaign`, after which the parent is told through `onSent`; leaving goes through the
 * unsaved guard instead.
 */
import { useId, useState } from "react";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { cn, ds, POSButton, SegmentButton, SegmentedControl } from "@/ui/kit";
import { loadFailureText } from "@/ui/page/loadFailureText";
import { useLoaded } from "@/ui/page/useLoaded";
import { guardedNavigate, stillSaving, useUnsavedGuard } from "@/ui/unsaved";
import { Field } from "../../shared/Field";
import {
  CAMPAIGN_CHANNEL_LABELS,
  CAMPAIGN_FORM_DEFAULTS,
  CAMPAIGN_MESSAGE_MAX,
  CAMPAIGN_SEGMENTS,
  type CampaignChannel,
  campaignFailureText,
  type CampaignForm,
  type ChannelAvailability,
  countSmsSegments,
  createCampaign,
  previewCampaignRecipients,
  validateCampaignDraft,
} from "./campaigns";

/**
 * Pairs the channel value used in the form and in requests with the key of the same channel in
 * `ChannelAvailability`, as the two are spelled differently.
 */
const CHANNELS: ReadonlyArray<readonly [CampaignChannel, keyof ChannelAvailability]> = [
  ["EMAIL", "email"],
  ["SMS", "sms"],
];

/**
 * The French plural ending, which starts at two: 0 and 1 give nothing, 2 gives "s".
 */
const many = (count: number) => (count > 1 ? "s" : "");

interface CampaignComposerProps {
  channels: ChannelAvailability;
  /** How many campaigns the list behind shows. */
  listed: number;
  onClose: () => void;
  onSent: () => void;
}

/** One message to all customers of a segment. */
export function CampaignComposer({ channels, listed, onClose, onSent }: CampaignComposerProps) {
  const id = useId();
  // Starts on SMS only when SMS is configured and e-mail is not; with both or neither it starts on
  // e-mail. The channels are read here for the first render only, so a later change of the prop
  // does not move the user's choice.
  const [form, setForm] = useState<CampaignForm>({
    ...CAMPAIGN_FORM_DEFAULTS,
    channel: channels.sms && !channels.email ? "SMS" : "EMAIL",
  });
  // Blocks a second sending, locks the header and makes the guard answer that saving is still
  // going on.
  const [isSending, setSending] = useState(false);
  const { channel, segment, message } = form;
  // The key holds exactly the two values the count depends on, for example "SMS inactive". Typing
  // in the name or the message leaves it unchanged and so asks for no new count.
  const preview = useLoaded(`${channel} ${segment}`, () => previewCampaignRecipients(channel, segment), {
    keepsLast: true,
  });
  // Null means the count is not known, which differs from 0. A failed load gives null even if an
  // earlier value is still held, so an old number is not shown next to the error.
  const recipients = preview.value !== undefined && !preview.error ? preview.value : null;
  // Merges into the current form, not the one of this render, so two changes in a row do not undo
  // each other.
  const change = (changes: Partial<CampaignForm>) => setForm((current) => ({ ...current, ...changes }));
  // Null when the draft can go out. An unknown count is not a problem here, but a count of 0 is.
  const problem = validateCampaignDraft(form, recipients);
  // A channel that is not configured can still be selected; its field then explains what is
  // lacking, and this value keeps the send button disabled.
  const isAvailable = channel === "SMS" ? channels.sms : channels.email;

  const send = async () => {
    // The same conditions that disable the button, checked again so that the function holds on its
    // own.
    if (problem || !isAvailable || isSending) return;
    setSending(true);

    try {
      // `listed` lets `createCampaign` tell a repeated attempt from a new campaign, so it must be
      // the number the list really shows.
      const { sentCount, failedCount } = await createCampaign(form, listed);
      toast(
        tr("Campagne envoyée à {{p0}} client{{p1}}", { p0: sentCount, p1: many(sentCount) }),
        failedCount > 0 ? "info" : "success",
      );
      // `isSending` stays true on success: the parent closes the composer here, and the button
      // must not come back to life before that.
      onSent();
    } catch (error) {
      toast(campaignFailureText(error), "error");
      // The form is left as it was, so the user can press again with the same content. That
      // matters after a lost answer, where the same draft with the same `listed` counts as the
      // same campaign.
      setSending(false);
    }
  };

  // Nobody sends a message to all customers by saving it.
  useUnsavedGuard(
    isSending || [form.name, form.subject, message].some(Boolean),
    isSending ? stillSaving : null,
    undefined,
    tr("Cette campagne n'est pas encore envoyée. Que veux-tu faire ?"),
  );

  // Used by the header and by dismissing the dialog, so both ways out pass the guard. After a
  // successful sending `onSent` is called directly and asks nothing.
  const close = () => guardedNavigate(onClose);
  const title = tr("Lancer une campagne");

  const sendLabel = () => {
    if (isSending) return tr("Envoi en cours…");
    // The number appears only when it is known and above zero: 12 gives "Envoyer à 12 clients",
    // while null and 0 give the plain label.
    return recipients ? tr("Envoyer à {{p0}} client{{p1}}", { p0: recipients, p1: many(recipients) }) : tr("Envoyer");
  };

  return (
    <DialogFrame label={title} onDismiss={close}>
      <DialogHeader onClose={close} isBusy={isSending}>
        {title}
      </DialogHeader>
      <DialogBody className="flex flex-col gap-4">
        <Field label={tr("Nom de la campagne")} htmlFor={`${id}-name`}>
          <input
            id={`${id}-name`}
            maxLength={80}
            autoComplete="off"
            value={form.name}
            placeholder={tr("Ex. Offre de rentrée")}
            onChange={({ target }) => change({ name: target.value })}
            className={ds.form.input}
          />
        </Field>
        <Field
          label={tr("Canal")}
          error={
            !isAvailable &&
            (channel === "SMS"
              ? tr("Le SMS demande un compte fournisseur (Twilio) configuré sur le serveur.")
              : tr("L’e-mail demande un serveur SMTP configuré sur le serveur."))
          }
        >
          <SegmentedControl role="group" aria-label={tr("Canal")} className="flex-wrap">
            {CHANNELS.map(([choice, name]) => (
              <SegmentButton
                key={choice}
                active={choice === channel}
                onClick={() => change({ channel: choice })}
                className={cn("h-11 flex-1 px-3 text-sm", !channels[name] && "dimmed")}
              >
                {CAMPAIGN_CHANNEL_LABELS[choice]()}
                {!channels[name] && tr(" · non configuré")}
              </SegmentButton>
            ))}
          </SegmentedControl>
        </Field>
        <Field
          label={tr("Destinataires")}
          htmlFor={`${id}-segment`}
          error={Boolean(preview.error) && loadFailureText(preview.error)}
          hint={
            recipients === null
              ? tr("Calcul du nombre de clients…")
              : tr("{{p0}} client{{p1}} joignable{{p2}} (consentement et coordonnées requis)", {
                  p0: recipients,
                  p1: many(recipients),
                  p2: many(recipients),
                })
          }
        >
          <select
            id={`${id}-segment`}
            value={segment}
            onChange={({ target }) => change({ segment: target.value as CampaignForm["segment"] })}
            className={cn(ds.select, "w-full")}
          >
            {CAMPAIGN_SEGMENTS.map((choice) => (
              <option key={choice.id} value={choice.id}>
                {choice.label()}
              </option>
            ))}
          </select>
        </Field>
        {channel === "EMAIL" && (
          <Field label={tr("Objet")} htmlFor={`${id}-subject`}>
            <input
              id={`${id}-subject`}
              maxLength={120}
              autoComplete="off"
              value={form.subject}
              onChange={({ target }) => change({ subject: target.value })}
              className={ds.form.input}
            />
          </Field>
        )}
        <Field
          label={tr("Message")}
          htmlFor={`${id}-message`}
          hint={`${message.length}/${CAMPAIGN_MESSAGE_MAX}${channel === "SMS" ? ` · ${countSmsSegments(message)} SMS` : ""} ${tr("· un lien de désinscription est ajouté automatiquement")}`}
        >
          <textarea
            id={`${id}-message`}
            rows={5}
            maxLength={CAMPAIGN_MESSAGE_MAX}
            value={message}
            onChange={({ target }) => change({ message: target.value })}
            className={cn(ds.textarea, "w-full")}
          />
        </Field>
        {problem && recipients !== null && <p className="text-sm text-error">{problem}</p>}
      </DialogBody>
      <footer className="shrink-0 border-t border-border p-4">
        <POSButton
          variant="action"
          disabled={problem !== null || !isAvailable || isSending}
          onClick={() => void send()}
          className="w-full"
        >
          {sendLabel()}
        </POSButton>
      </footer>
    </DialogFrame>
  );
}
