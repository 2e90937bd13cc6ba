import { Check, ChevronDown, CornerDownRight } from "lucide-react";
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import type { AdminCategory } from "@/back_office/shared/catalogue/records";
import { missingFrame } from "@/back_office/shared/Field";
import { textFinder } from "@/core/lib/text";
import { tr } from "@/i18n";
import { useEscapeKey } from "@/ui/dialogs/useEscapeKey";
import { cn, ds } from "@/ui/kit";
import { categoryOptions, indent } from "../../shared/catalogue/categoryOptions";

interface CategoryComboboxProps {
  id: string;
  value: string;
  categories: readonly AdminCategory[];
  onChange: (id: string) => void;
  isInvalid: boolean;
}

/** The list opens below its field, where a panel may end. */
const showInPanel = (element: HTMLElement | null) => element?.scrollIntoView?.({ block: "nearest" });

/** One category out of the tree, found by typing. */
export function CategoryCombobox({ id, value, categories, onChange, isInvalid }: CategoryComboboxProps) {
  const listId = useId();
  const root = useRef<HTMLDivElement>(null);
  const [search, setSearch] = useState<string>();
  const [highlight, setHighlight] = useState(0);
  const options = categoryOptions(categories);
  const chosen = options.find((option) => option.id === value);
  const isOpen = search !== undefined;
  const isFound = textFinder(search ?? "");
  const found = options.filter(({ name }) => isFound(name));

  const close = () => setSearch(undefined);
  useEscapeKey(isOpen ? close : undefined);

  const toggle = () => {
    setSearch(isOpen ? undefined : "");
    setHighlight(
      Math.max(
        0,
        options.findIndex((option) => option.id === value),
      ),
    );
  };

  const pick = (picked: string | undefined) => {
    if (picked === undefined) return;
    onChange(picked);
    close();
    document.getElementById(id)?.focus();
  };

  useEffect(() => {
    if (!isOpen) return;
    const closeOutside = ({ target }: PointerEvent) =>
      void (root.current?.contains(target as Node) || setSearch(undefined));

    document.addEventListener("pointerdown", closeOutside, true);
    return () => document.removeEventListener("pointerdown", closeOutside, true);
  }, [isOpen]);

  const onSearchKey = (event: KeyboardEvent) => {
    const keys: Record<string, () => void> = {
      ArrowDown: () => setHighlight(Math.min(highlight + 1, found.length - 1)),
      ArrowUp: () => setHighlight(Math.max(highlight - 1, 0)),
      Enter: () => pick(found[highlight]?.id),
    };

    if (!keys[event.key]) return;
    event.preventDefault();
    keys[event.key]?.();
  };

  return (
    <div ref={root} className="relative">
      <button
        id={id}
        type="button"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        onClick={toggle}
        onKeyDown={(event) => {
          if (event.key !== "ArrowDown" || isOpen) return;
          event.preventDefault();
          toggle();
        }}
        className={cn(ds.form.input, "flex items-center justify-between gap-2 text-start", isInvalid && missingFrame)}
      >
        <span className={cn("truncate", !chosen && "text-muted")}>
          {chosen ? [chosen.above.at(-1)?.name, chosen.name].filter(Boolean).join(" › ") : tr("Choisir...")}
        </span>
        <ChevronDown
          aria-hidden
          size={16}
          className={cn("shrink-0 text-muted transition-transform", isOpen && "rotate-180")}
        />
      </button>
      {isOpen && (
        <div
          ref={showInPanel}
          className="absolute inset-x-0 top-full z-30 mt-1 rounded-md border border-border bg-surface p-1 shadow-float"
        >
          <input
            autoFocus
            role="combobox"
            aria-expanded
            aria-controls={listId}
            aria-activedescendant={found[highlight] && `${listId}${found[highlight].id}`}
            aria-label={tr("Rechercher une catégorie")}
            placeholder={tr("Rechercher une catégorie")}
            value={search}
            onChange={(event) => {
              setSearch(event.target.value);
              setHighlight(0);
            }}
            onKeyDown={onSearchKey}
            className={ds.form.input}
          />
          <div
            id={listId}
            role="listbox"
            aria-label={tr("Categories")}
            className="mt-1 max-h-40 overflow-y-auto overscroll-contain"
          >
            {found.map((option, index) => (
              // The search field keeps the focus: it is where the keys are heard.
              // oxlint-disable-next-line jsx-a11y/click-events-have-key-events
              <div
                key={option.id}
                id={`${listId}${option.id}`}
                role="option"
                tabIndex={-1}
                aria-selected={option.id === value}
                ref={index === highlight ? showInPanel : undefined}
                onPointerMove={() => setHighlight(index)}
                onClick={() => pick(option.id)}
                style={indent(option.depth)}
                className={cn(
                  "flex min-h-11 cursor-pointer items-center gap-2 rounded-sm pe-3 text-sm",
                  index === highlight && "bg-surface-2",
                  option.depth === 0 && !search && "font-semibold",
                )}
              >
                {option.depth > 0 && <CornerDownRight aria-hidden size={14} className="shrink-0 text-light" />}
                <span className="min-w-0 flex-1 truncate">{option.name}</span>
                {option.id === value && <Check aria-hidden size={16} className="text-action-text" />}
              </div>
            ))}
            {found.length === 0 && <p className="p-3 text-sm text-muted">{tr("Aucune catégorie")}</p>}
          </div>
        </div>
      )}
    </div>
  );
}
