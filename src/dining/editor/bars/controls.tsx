import { Minus, Plus } from "lucide-react";
import type { ReactNode } from "react";
import { tr } from "@/i18n";
import { CloseButton, cn, ds, POSButton } from "@/ui/kit";

interface EditBarProps {
  label: string;
  /** The controls say it too: where they need its room, it goes. */
  isLabelSpare?: boolean;
  onClose: () => void;
  children: ReactNode;
}

/** The controls of what is selected, in one row above the plan: with a second one, the plan would move. */
export const EditBar = ({ label, isLabelSpare = false, onClose, children }: EditBarProps) => (
  <div
    role="group"
    aria-label={label}
    className="flex shrink-0 items-center gap-2 rounded-md border border-action-text/40 bg-surface px-3 py-1.5 text-sm max-xl:overflow-x-auto xl:flex-wrap"
  >
    <strong className={cn("shrink-0 text-muted", isLabelSpare && "max-xl:hidden")}>{label}</strong>
    {children}
    <CloseButton onClick={onClose} className="sticky end-0 ms-auto shrink-0 bg-surface" />
  </div>
);

interface BarButtonProps {
  title?: string;
  label?: string;
  icon?: ReactNode;
  isOn?: boolean;
  isDanger?: boolean;
  disabled?: boolean;
  onClick: () => void;
}

export const BarButton = ({ title, label, icon, isOn, isDanger, disabled, onClick }: BarButtonProps) => (
  <POSButton
    variant={isOn ? "action" : "secondary"}
    size="sm"
    title={title}
    aria-label={label ? undefined : title}
    aria-pressed={isOn}
    disabled={disabled}
    onClick={onClick}
    className={cn("min-w-11 shrink-0 px-2.5", isDanger && "text-error")}
  >
    {icon}
    {isDanger ? <span className="max-xl:sr-only">{label}</span> : label}
  </POSButton>
);

export interface StepperProps {
  label: string;
  value: number;
  onLess: () => void;
  onMore: () => void;
  isLeast?: boolean;
}

export const Stepper = ({ label, value, onLess, onMore, isLeast = false }: StepperProps) => (
  <div role="group" aria-label={label} className="flex shrink-0 items-center gap-1 tabular-nums">
    <span className="text-muted">{label}</span>
    <BarButton
      title={tr("{{p0}} : moins", { p0: label })}
      icon={<Minus aria-hidden size={16} />}
      disabled={isLeast}
      onClick={onLess}
    />
    <output className="min-w-8 text-center font-semibold">{value}</output>
    <BarButton title={tr("{{p0}} : plus", { p0: label })} icon={<Plus aria-hidden size={16} />} onClick={onMore} />
  </div>
);

/** A text that counts once it is left, or on Enter. Another `value` starts it anew. */
export const CommittedInput = ({
  value,
  placeholder,
  onCommit,
}: {
  value: string;
  placeholder: string;
  onCommit: (text: string) => void;
}) => (
  <input
    key={value}
    defaultValue={value}
    placeholder={placeholder}
    aria-label={placeholder}
    maxLength={200}
    autoComplete="off"
    onKeyDown={(event) => event.key === "Enter" && event.currentTarget.blur()}
    onBlur={(event) => {
      const text = event.currentTarget.value.trim();
      if (text !== value) onCommit(text);
    }}
    className={cn(ds.input, "w-28 shrink-0 max-xl:w-20")}
  />
);
