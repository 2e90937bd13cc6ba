import { type ReactNode, useEffect, useState } from "react";
import { fetchStaff } from "@/core/staff/staffService";
import { tr } from "@/i18n";
import { DateRangeField } from "@/ui/date";
import { cn, ds, POSButton, SegmentButton } from "@/ui/kit";
import { type HistoryFilters, NO_FILTERS } from "./historyFilters";

const paymentMethods = () =>
  [
    ["CASH", tr("Espèces")],
    ["CARD", tr("Carte")],
    ["MIXED", tr("Mixte")],
    ["MEAL_VOUCHER", tr("Titre-restaurant")],
    ["DELIVERY", tr("Livraison")],
  ] as const;

const serviceModes = () =>
  [
    ["", tr("Tous")],
    ["DINE_IN", tr("Sur place")],
    ["TAKEAWAY", tr("À emporter")],
    ["DELIVERY", tr("Livraison")],
  ] as const;

/** The employees there are to choose from; nobody while the server is away. */
function useStaffNames(): ReadonlyArray<{ id: string; name: string }> {
  const [staff, setStaff] = useState<ReadonlyArray<{ id: string; name: string }>>([]);
  useEffect(() => {
    let isOpen = true;
    fetchStaff().then(
      (members) => isOpen && setStaff(members),
      () => undefined,
    );

    return () => {
      isOpen = false;
    };
  }, []);
  return staff;
}

const Group = ({ label, children }: { label: string; children: ReactNode }) => (
  <div role="group" aria-label={label} className="flex min-w-0 flex-col gap-1">
    <span className="text-xs font-semibold text-muted">{label}</span>
    {children}
  </div>
);

interface ChoiceProps {
  label: string;
  value: string;
  choices: ReadonlyArray<readonly [value: string, label: string]>;
  onChange: (value: string) => void;
}

const Choice = ({ label, value, choices, onChange }: ChoiceProps) => (
  <Group label={label}>
    <select
      aria-label={label}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      className={cn(ds.select, "w-full")}
    >
      <option value="">{tr("Tous")}</option>
      {choices.map(([each, name]) => (
        <option key={each} value={each}>
          {name}
        </option>
      ))}
    </select>
  </Group>
);

interface HistoryFiltersPanelProps {
  filters: HistoryFilters;
  onChange: (filters: HistoryFilters) => void;
}

export function HistoryFiltersPanel({ filters, onChange }: HistoryFiltersPanelProps) {
  const staff = useStaffNames();
  const change = (part: Partial<HistoryFilters>) => onChange({ ...filters, ...part });
  const amount = (name: "minTotal" | "maxTotal", placeholder: string, label: string) => (
    <input
      type="text"
      inputMode="decimal"
      aria-label={label}
      placeholder={placeholder}
      value={filters[name]}
      onChange={(event) => change({ [name]: event.target.value })}
      className={cn(ds.form.surfaceInput, "min-w-0 flex-1")}
    />
  );

  return (
    <section aria-label={tr("Plus de filtres")} className="@container rounded-lg border border-border bg-surface p-4">
      <div className="grid grid-cols-1 gap-x-4 gap-y-3 @md:grid-cols-2 @4xl:grid-cols-3">
        <Group label={tr("Période")}>
          <DateRangeField
            label={tr("Période")}
            placeholder={tr("Toutes les dates")}
            value={{ from: filters.dateFrom, to: filters.dateTo, fromTime: filters.timeFrom, toTime: filters.timeTo }}
            onChange={({ from, to, fromTime, toTime }) =>
              change({ dateFrom: from, dateTo: to, timeFrom: fromTime, timeTo: toTime })
            }
          />
        </Group>
        <Choice
          label={tr("Moyen de paiement")}
          value={filters.paymentMethod}
          choices={paymentMethods()}
          onChange={(paymentMethod) => change({ paymentMethod })}
        />
        <Choice
          label={tr("Employé")}
          value={filters.userId}
          choices={staff.map(({ id, name }) => [id, name] as const)}
          onChange={(userId) => change({ userId })}
        />
        <Group label={tr("Montant")}>
          <div className="flex items-center gap-2 text-muted">
            {amount("minTotal", tr("Min"), tr("Montant minimum"))}–
            {amount("maxTotal", tr("Max"), tr("Montant maximum"))}
          </div>
        </Group>
        <div className="flex flex-wrap items-end gap-2 @md:col-span-2">
          <Group label={tr("Mode")}>
            <div className="scrollbar-none flex gap-1 overflow-x-auto">
              {serviceModes().map(([mode, label]) => (
                <SegmentButton
                  key={mode}
                  active={filters.serviceMode === mode}
                  onClick={() => change({ serviceMode: mode })}
                  className="h-11 px-3 text-sm"
                >
                  {label}
                </SegmentButton>
              ))}
            </div>
          </Group>
          <POSButton variant="ghost" size="sm" onClick={() => onChange(NO_FILTERS)} className="ms-auto px-4">
            {tr("Réinitialiser")}
          </POSButton>
        </div>
      </div>
    </section>
  );
}
