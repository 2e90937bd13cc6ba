import { Copy, TicketPercent } from "lucide-react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { notifStore } from "@/core/notify/notifStore";
import { copyText } from "@/core/platform/copyText";
import { dateLocale, formatAmount, tr } from "@/i18n";
import type { CreditNote } from "@/payments/credits/creditNotes";
import { cn, ds, EmptyState } from "@/ui/kit";
import { SalesTable } from "@/ui/tables/SalesTable";
import { CreditNoteStatusBadge } from "./CreditNoteStatusBadge";

const dateText = (moment: string): string => new Date(moment).toLocaleDateString(dateLocale());
const numberText = (orderNumber: string): string => `#${getDisplayOrderNumber({ orderNumber })}`;

async function copyCode(code: string) {
  const { addNotif } = notifStore.getState();
  if (await copyText(code)) addNotif(tr("Code {{p0}} copié", { p0: code }), "info");
  else addNotif(tr("Copie impossible : notez le code {{p0}}", { p0: code }), "warning");
}

function NoteRow({ note }: { note: CreditNote }) {
  return (
    <tr>
      <td className="whitespace-nowrap font-mono">
        {note.code}
        <button
          type="button"
          aria-label={tr("Copier le code")}
          title={tr("Copier le code")}
          onClick={() => void copyCode(note.code)}
          className={cn(ds.iconButton, "-my-2 align-middle")}
        >
          <Copy aria-hidden size={16} />
        </button>
      </td>
      <td className="tabular-nums">{dateText(note.createdAt)}</td>
      <td className="min-w-44">{note.customer?.name || "—"}</td>
      <td className="whitespace-nowrap tabular-nums">
        {numberText(note.orderNumber)}
        {note.itemIds && note.itemIds.length > 0 && (
          <span className={cn(ds.badge.base, ds.badge.neutral, "ms-2 px-2 py-0.5")}>{tr("partiel")}</span>
        )}
      </td>
      <td className="max-w-48 truncate" title={tr(note.reason)}>
        {tr(note.reason)}
      </td>
      <td className="whitespace-nowrap tabular-nums">{formatAmount(note.amount)}</td>
      <td className="whitespace-nowrap font-bold tabular-nums">{formatAmount(note.remainingAmount)}</td>
      <td className="tabular-nums">{note.expiresAt ? dateText(note.expiresAt) : "—"}</td>
      <td>
        <CreditNoteStatusBadge note={note} />
        {note.usedAt && note.usedOnOrderNumber && (
          <span className="mt-1 block whitespace-nowrap text-xs text-muted">
            {tr("sur")} {numberText(note.usedOnOrderNumber)}
          </span>
        )}
      </td>
    </tr>
  );
}

export function CreditNoteTable({ notes }: { notes: readonly CreditNote[] }) {
  if (notes.length === 0)
    return <EmptyState icon={<TicketPercent size={36} />} title={tr("Aucun avoir dans cette catégorie.")} />;

  return (
    <SalesTable
      heads={[
        tr("Code"),
        tr("Émis le"),
        tr("Client"),
        tr("Commande"),
        tr("Motif"),
        tr("Montant"),
        tr("Solde"),
        tr("Expire le"),
        tr("Statut"),
      ]}
    >
      {notes.map((note) => (
        <NoteRow key={note.id} note={note} />
      ))}
    </SalesTable>
  );
}
