import { ArrowRightLeft, Ban, FilePenLine, Hourglass, type LucideIcon, Percent, UserRoundCheck } from "lucide-react";
import { useState } from "react";
import { formatTime, tr } from "@/i18n";
import { DialogFrame, DialogHeader } from "@/ui/dialogs";
import { cn, POSButton } from "@/ui/kit";
import {
  filterHistory,
  HISTORY_FILTERS,
  type HistoryEntry,
  type HistoryFilter,
  type HistoryKind,
} from "./tableHistory";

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
  const [filter, setFilter] = useState<HistoryFilter>("all");
  const shown = filterHistory(entries, filter);

  return (
    <DialogFrame label={tr("Historique de la table")} side="end" maxWidth="max-w-md" onDismiss={onClose}>
      <DialogHeader onClose={onClose}>{tr("Historique de la table")}</DialogHeader>
      <div
        role="group"
        aria-label={tr("Filtrer")}
        className="flex shrink-0 flex-wrap gap-2 border-b border-border px-5 py-3"
      >
        {HISTORY_FILTERS.map(({ id, label }) => (
          <POSButton
            key={id}
            variant={id === filter ? "action" : "secondary"}
            size="sm"
            aria-pressed={id === filter}
            onClick={() => setFilter(id)}
          >
            {tr(label)}
          </POSButton>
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
    </DialogFrame>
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
