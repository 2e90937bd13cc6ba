import { formatMoney, tr } from "@/i18n";
import { type DisplayPreview, groupSelectionLabels } from "@/register/display/displayPreview";
import { cn, ds } from "@/ui/kit";
import { DisplayImage } from "../DisplayImage";
import { PreviewGroupList } from "./PreviewGroupList";
import { PreviewOptionTile } from "./PreviewOptionTile";

const SHOWN_CHOICES = 8;

/** The product while the cashier composes it: the customer sees each choice and what it costs. */
export function PreviewComposer({ preview }: { preview: DisplayPreview }) {
  const { name, image, description, basePrice, price, groups } = preview;
  const active = groups.find((group) => group.active);
  const choices = groups.flatMap((group) =>
    groupSelectionLabels(group).map((label, index) => ({ key: `${group.id}:${index}`, label })),
  );

  return (
    <>
      <div className="flex min-h-0 flex-1">
        <aside className="scrollbar-none flex w-[30%] max-w-96 min-w-56 shrink-0 flex-col gap-3 overflow-y-auto *:shrink-0 border-e border-border bg-surface p-5">
          <DisplayImage
            src={image}
            name={name}
            className="h-[calc(var(--display-height)*0.26)] w-full rounded-lg bg-white text-8xl text-varno-green-900"
          />
          <h1 className="font-display text-3xl leading-tight font-bold break-words">{name}</h1>
          {description && <p className="line-clamp-2 text-lg text-muted">{description}</p>}
          <p className="text-xl">
            <span className="text-muted">{tr("Base :")}</span>{" "}
            <span className="font-semibold tabular-nums">{formatMoney(basePrice)}</span>
          </p>
          {groups.length > 1 && <PreviewGroupList groups={groups} />}
        </aside>
        <section className="scrollbar-none min-w-0 flex-1 overflow-y-auto p-6">
          {active && (
            <>
              <h2 className="mb-5 flex flex-wrap items-center gap-x-4 gap-y-1 font-display text-4xl font-bold">
                {active.name}
                {active.required && (
                  <span className={cn(ds.badge.base, ds.badge.action, "font-sans text-lg")}>{tr("Requis")}</span>
                )}
                <span className="ms-auto font-sans text-xl font-medium text-muted">{active.hint}</span>
              </h2>
              <ul className="grid grid-cols-[repeat(auto-fill,minmax(max(calc(170px/var(--display-scale)),140px),1fr))] gap-5">
                {active.options.map((option) => (
                  <PreviewOptionTile key={option.id} option={option} ingredient={active.ingredient} />
                ))}
              </ul>
            </>
          )}
        </section>
      </div>
      <footer className="flex min-h-24 shrink-0 items-center gap-6 border-t border-border bg-surface px-6 py-3">
        <ul className="flex min-w-0 flex-1 flex-wrap gap-2">
          {choices.slice(0, SHOWN_CHOICES).map(({ key, label }) => (
            <li key={key} className="max-w-full truncate rounded-full bg-surface-2 px-4 py-1 text-lg font-medium">
              {label}
            </li>
          ))}
          {choices.length > SHOWN_CHOICES && (
            <li className="rounded-full bg-surface-2 px-4 py-1 text-lg font-bold">{`+${choices.length - SHOWN_CHOICES}`}</li>
          )}
        </ul>
        <p className="shrink-0 font-display text-6xl font-bold tabular-nums">
          <span key={price} className="display-price">
            {formatMoney(price)}
          </span>
        </p>
      </footer>
    </>
  );
}
