import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

export interface IntegrationProvider {
  name: string;
  /** Not there yet. */
  soon?: boolean;
}

export const BOOKING_PROVIDERS = (): readonly IntegrationProvider[] => [
  { name: "TheFork", soon: true },
  { name: "Zenchef", soon: true },
  { name: tr("Réserver avec Google"), soon: true },
];

export const IntegrationProviderTiles = ({ providers }: { providers: readonly IntegrationProvider[] }) => (
  <ul className="grid grid-cols-[repeat(auto-fill,minmax(6rem,1fr))] gap-x-2 gap-y-4 p-4">
    {providers.map(({ name, soon }) => (
      <li key={name} className="flex flex-col items-center gap-1.5 text-center">
        <span
          aria-hidden
          className={cn(
            "grid size-19 place-items-center rounded-lg bg-surface-2 font-display text-2xl font-bold text-main",
            soon && "dimmed",
          )}
        >
          {name.slice(0, 2)}
        </span>
        <span className="text-sm font-medium text-main">{name}</span>
        {soon && <span className={cn(ds.badge.base, ds.badge.neutral)}>{tr("Bientôt")}</span>}
      </li>
    ))}
  </ul>
);
