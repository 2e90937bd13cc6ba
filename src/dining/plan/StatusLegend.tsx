import { Info } from "lucide-react";
import { useRef, useState } from "react";
import { tr } from "@/i18n";
import { PickerPopover } from "@/ui/date";
import { cn, ds } from "@/ui/kit";

const STATUSES = [
  { tone: "border-border bg-surface", label: () => tr("Libre") },
  { tone: "border-info bg-info/15", label: () => tr("Occupée") },
  { tone: "border-error bg-error/15", label: () => tr("Occupée longtemps") },
  { tone: "border-warning-solid bg-warning-solid/25", label: () => tr("Addition demandée") },
];

const entries = () =>
  STATUSES.map(({ tone, label }) => (
    <li key={tone} className="flex items-center gap-1.5 whitespace-nowrap">
      <span aria-hidden className={cn("size-3.5 rounded-xs border-2", tone)} />
      {label()}
    </li>
  ));

/** What the colours of the tables mean. */
export function StatusLegend() {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const title = tr("Legende des statuts");

  return (
    <>
      <ul className="hidden flex-wrap gap-x-3 gap-y-1 text-xs text-muted 2xl:flex">{entries()}</ul>
      <button
        ref={button}
        type="button"
        title={title}
        aria-label={title}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className={cn(ds.iconButton, "2xl:hidden")}
      >
        <Info aria-hidden size={20} />
      </button>
      {isOpen && (
        <PickerPopover anchor={button} label={title} onClose={() => setOpen(false)}>
          <ul className="flex flex-col gap-3 p-4 text-sm">{entries()}</ul>
        </PickerPopover>
      )}
    </>
  );
}
