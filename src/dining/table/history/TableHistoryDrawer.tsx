import { ArrowRightLeft, Ban, FilePenLine, Hourglass, type LucideIcon, Percent, UserRoundCheck, X } from "lucide-react";
import { useState } from "react";
import { formatTime, tr } from "@/i18n";
import { DialogLayer, useFocusTrap } from "@/ui/dialogs";
import { cn, ds } from "@/ui/kit";
import { filterHistory, HISTORY_FILTERS, type HistoryEntry, type HistoryFilter, type HistoryKind } from "./tableHistory";

const LOOKS: Readonly<Record<HistoryKind, { Icon: LucideIcon; colour: string }>> = {
  cancel: { Icon: Ban, colour: "text-error" },
  discount: { Icon: Percent, colour: "text-action-text" },
  change: { Icon: FilePenLine, colour: "text-(--color-accent-3)" },
  move: { Icon: ArrowRightLeft, colour: "text-info" },
  takeover: { Icon: UserRoundCheck, colour: "text-muted" },
  unpaid: { Icon: Hourglass, colour: "text-warning" },
};

export interface TableHistoryDrawerProps {
  /** Newest first. */
  entries: readonly HistoryEntry[];
  onClose: () => void;
}

export function TableHistoryDrawer({ entries, onClose }: TableHistoryDrawerProps) {
  const trap = useFocusTrap({ focus: "first" });
  const [filter, setFilter] = useState<HistoryFilter>("all");
  const shown = filterHistory(entries, filter);
  return (
    <DialogLayer className="fixed inset-0 z-50 flex justify-end bg-black/60 animate-fade-in" onDismiss={onClose}>
      <div ref={trap} role="dialog" aria-modal="true" aria-label={tr("Historique de la table")} className="flex h-full w-full max-w-md flex-col border-s border-border bg-surface text-main shadow-float">
        <header className="flex shrink-0 items-center justify-between gap-3 border-b border-border py-2 ps-5 pe-2">
          <h2 className={ds.text.dialogTitle}>{tr("Historique de la table")}</h2>
          <button type="button" aria-label={tr("Fermer")} title={tr("Fermer")} onClick={onClose} className={ds.iconButton}>
            <X aria-hidden size={20} />
          </button>
        </header>
        <div role="group" aria-label={tr("Filtrer")} className="flex shrink-0 flex-wrap gap-2 border-b border-border px-5 py-3">
          {HISTORY_FILTERS.map(({ id, label }) => (
            <button key={id} type="button" aria-pressed={id === filter} onClick={() => setFilter(id)} className={cn(ds.button.base, ds.focusRing, id === filter ? ds.button.action : ds.button.secondary, "h-11 px-3 text-sm")}>
              {tr(label)}
            </button>
          ))}
        </div>
        {shown.length === 0 ? (
          <p className="px-5 py-10 text-center text-muted">{tr("Rien dans cette catégorie.")}</p>
        ) : (
          <ul className="min-h-0 flex-1 divide-y divide-border overflow-y-auto overscroll-contain">
            {shown.map((entry) => (
              <HistoryRow key={entry.id} entry={entry} />
            ))}
          </ul>
        )}
      </div>
    </DialogLayer>
  );
}

function HistoryRow({ entry: { at, kind, title, detail, by, struck } }: { entry: HistoryEntry }) {
  const { Icon, colour } = LOOKS[kind];
  const more = [detail, by && tr("par {{p0}}", { p0: by })].filter(Boolean).join(" · ");
  return (
    <li className="flex items-start gap-3 px-5 py-3">
      <time dateTime={at} className="w-11 shrink-0 text-sm text-muted tabular-nums">
        {formatTime(at)}
      </time>
      <Icon aria-hidden size={18} className={cn("mt-0.5 shrink-0", colour)} />
      <div className="min-w-0 flex-1">
        <p className={cn("break-words", struck && "text-error line-through")}>{title}</p>
        {more && <p className="text-sm break-words text-muted">{more}</p>}
      </div>
    </li>
  );
}
