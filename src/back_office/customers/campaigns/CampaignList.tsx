/*
 * Lists the campaigns already sent with their results, and opens the composer for another one.
 * Campaigns and channel availability are loaded separately: the first fills the table, the second
 * is only passed on to the composer. The number of campaigns loaded goes to the composer as well,
 * since sending uses it to recognise a repeated attempt. Placeholders are drawn only while there
 * is no list yet, so a reload leaves the table in place.
 */
import { Megaphone, Send } from "lucide-react";
import { useState } from "react";
import { dateLocale, tr } from "@/i18n";
import { cn, EmptyState, POSButton } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import { useLoaded } from "@/ui/page/useLoaded";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { SalesTable } from "@/ui/tables/SalesTable";
import { CampaignComposer } from "./CampaignComposer";
import { CAMPAIGN_CHANNEL_LABELS, campaignSegmentLabel, fetchCampaignChannels, listCampaigns } from "./campaigns";

/** The offers that were sent to customers, and the way to send another. */
export function CampaignList() {
  const campaigns = useLoaded("campaigns", listCampaigns);
  // Until this has loaded, or if it fails without a value, the composer gets both channels as not
  // configured and cannot send.
  const channels = useLoaded("campaign-channels", fetchCampaignChannels);
  // The composer is mounted only while this is true, so each opening starts with an empty form.
  const [isComposing, setComposing] = useState(false);

  // Given to `LoadedList` in place of the campaigns' own reload, so that trying again after a
  // failure also refreshes the channels, whose failure is not shown here.
  const reload = () => {
    campaigns.reload();
    channels.reload();
  };

  return (
    <div className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center justify-between gap-3">
        <p className="min-w-0 flex-1 basis-64 text-sm text-muted">
          {tr("Messages envoyés aux clients qui ont accepté de recevoir vos offres.")}
        </p>
        <POSButton variant="action" onClick={() => setComposing(true)}>
          <Send aria-hidden size={18} />
          {tr("Lancer une campagne")}
        </POSButton>
      </div>
      {campaigns.isLoading && !campaigns.value ? (
        <PlaceholderRows count={3} />
      ) : (
        <LoadedList
          of={{ ...campaigns, reload }}
          failure={tr("Impossible de charger les campagnes.")}
          empty={<EmptyState icon={<Megaphone size={28} />} title={tr("Aucune campagne pour l’instant.")} />}
        >
          {(entries) => (
            <SalesTable
              heads={[tr("Campagne"), tr("Canal"), tr("Destinataires"), tr("Envoyés"), tr("Échecs"), tr("Date")]}
            >
              {entries.map(({ id, name, channel, segment, sentCount, failedCount, sentAt }) => (
                <tr key={id}>
                  <td className="font-semibold">{name}</td>
                  <td>{CAMPAIGN_CHANNEL_LABELS[channel]()}</td>
                  <td>{campaignSegmentLabel(segment)}</td>
                  <td className="text-end tabular-nums">{sentCount}</td>
                  <td className={cn("text-end tabular-nums", failedCount > 0 ? "font-bold text-error" : "text-muted")}>
                    {failedCount}
                  </td>
                  <td className="tabular-nums">{new Date(sentAt).toLocaleDateString(dateLocale())}</td>
                </tr>
              ))}
            </SalesTable>
          )}
        </LoadedList>
      )}
      {isComposing && (
        <CampaignComposer
          channels={channels.value ?? { email: false, sms: false }}
          listed={campaigns.value?.length ?? 0}
          onClose={() => setComposing(false)}
          onSent={() => {
            setComposing(false);
            // Brings the new campaign into the table and renews the count handed to the next
            // composer. With 4 campaigns before and 5 after, an identical draft is then a new
            // campaign and not a repeat.
            reload();
          }}
        />
      )}
    </div>
  );
}
