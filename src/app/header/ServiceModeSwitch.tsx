import { Bike, type LucideIcon, ShoppingBag, Utensils } from "lucide-react";
import { useEffect, useMemo } from "react";
import { useStore } from "zustand";
import type { ServiceMode } from "@/core/orders/order";
import { tr } from "@/i18n";
import { serviceModeStore } from "@/register/serviceModeStore";
import { cn } from "@/ui/kit";
import { guardedNavigate } from "@/ui/unsaved";
import { noModes } from "./headerStyles";
import { availableServiceModes, coerceServiceMode } from "./serviceModes";

const ICONS: Readonly<Record<ServiceMode, LucideIcon>> = { DINE_IN: Utensils, TAKEAWAY: ShoppingBag, DELIVERY: Bike };

const labelOf = (mode: ServiceMode) =>
  ({ DINE_IN: tr("Sur place"), TAKEAWAY: tr("A emporter"), DELIVERY: tr("Livraison") })[mode];

interface ServiceModeSwitchProps {
  hasDelivery: boolean;
  serviceTypes: readonly string[] | null;
  /** After every choice, also of the mode already in force. */
  onChange: () => void;
}

export function ServiceModeSwitch({ hasDelivery, serviceTypes, onChange }: ServiceModeSwitchProps) {
  const available = useMemo(() => availableServiceModes(serviceTypes, hasDelivery), [serviceTypes, hasDelivery]);
  const current = useStore(serviceModeStore, (state) => state.mode);
  useEffect(() => {
    const possible = coerceServiceMode(current, available);
    if (possible !== current) serviceModeStore.getState().setMode(possible);
  }, [current, available]);

  if (available.length < 2) return null;

  return (
    // Where only the icons fit, that of "Sur place" stands in the middle of its former button, and not the next one.
    <div
      role="group"
      aria-label={tr("Mode de service")}
      className="flex shrink-0 gap-0.5 rounded-lg bg-surface-2 p-0.5 whitespace-nowrap md:group-data-[tight~=modes]/header:ms-5"
    >
      {available.map((mode) => {
        const Icon = ICONS[mode];
        const isActive = mode === current;

        return (
          <button
            key={mode}
            type="button"
            title={labelOf(mode)}
            aria-label={labelOf(mode)}
            aria-pressed={isActive}
            onClick={() =>
              guardedNavigate(() => {
                serviceModeStore.getState().setMode(mode);
                onChange();
              })
            }
            className={cn(
              "focus-halo flex h-11 min-w-11 items-center justify-center gap-2 rounded-md px-3 text-sm font-semibold transition-colors",
              isActive ? "bg-action text-action-foreground shadow-raised" : "text-muted can-hover:text-main",
            )}
          >
            <Icon aria-hidden size={18} />
            <span className={cn("hidden md:inline", noModes)}>{labelOf(mode)}</span>
          </button>
        );
      })}
    </div>
  );
}
