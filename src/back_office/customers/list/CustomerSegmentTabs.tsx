import { customerTranslate } from "@/customers/i18n";
import { cn } from "@/ui/kit";
import { chip, chosenChip, otherChip } from "@/ui/tables/tableStyles";
import { CUSTOMER_SEGMENTS, type CustomerSegment, type SegmentCounts } from "./segments";

interface CustomerSegmentTabsProps {
  value: CustomerSegment;
  onChange: (segment: CustomerSegment) => void;
  counts?: SegmentCounts | undefined;
}

export const CustomerSegmentTabs = ({ value, onChange, counts }: CustomerSegmentTabsProps) => (
  <div role="tablist" aria-label={customerTranslate("Segments de clients")} className="flex gap-1.5">
    {CUSTOMER_SEGMENTS.map(({ id, label, dot }) => (
      <button
        key={id}
        type="button"
        role="tab"
        aria-selected={id === value}
        onClick={() => onChange(id)}
        className={cn(chip, "flex items-center gap-2", id === value ? chosenChip : otherChip)}
      >
        <span aria-hidden className={cn("size-2 rounded-full", dot)} />
        {label()}
        {counts && <span className="tabular-nums">{counts[id]}</span>}
      </button>
    ))}
  </div>
);
