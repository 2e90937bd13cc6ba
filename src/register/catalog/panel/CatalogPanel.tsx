import { Mic, PencilLine } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { useStore } from "zustand";
import type { MenuCategory, Product } from "@/core/menu/menu";
import { useVoiceInput } from "@/core/voice/useVoiceInput";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { cn, ds, EmptyState, ErrorRetry, POSButton } from "@/ui/kit";
import { SIDEWAYS_PHONE, useMediaQuery } from "@/ui/page/useMediaQuery";
import type { CatalogSection } from "../catalogHelpers";
import { useSearched } from "../useSearched";
import { categoryAccentColor } from "./categoryLooks";
import { CategoryLine, CategoryTabs } from "./CategoryTabs";
import { ClearableSearchInput } from "./ClearableSearchInput";
import { TileArea } from "./TileArea";
import { useAreaSize } from "./useAreaSize";
import { useLatestCallback } from "./useLatestCallback";

export interface CatalogPanelProps {
  topBanner?: ReactNode;
  search: string;
  onSearchChange: (search: string) => void;
  /** The tabs, in order. */
  categories: readonly MenuCategory[];
  activeCategoryId: string | null;
  onSelectCategory: (id: string) => void;
  activeSubCategoryId?: string | null;
  /** Without it there are no sub-category chips. */
  onSelectSubCategory?: (id: string | null) => void;
  isLoading: boolean;
  loadError?: boolean;
  onRetry?: () => void;
  hasResults: boolean;
  emptyMessage: string;
  emptyHint?: string | undefined;
  /** What leads on from a menu with nothing in it. */
  emptyAction?: ReactNode;
  /** Tiles before the products; the grid must know how many there are. */
  extraTiles?: ReactNode;
  extraTileCount?: number;
  displayedItems: readonly Product[];
  /** See `usePhotoTiles`. */
  showImages: boolean;
  /** Titled blocks under the main grid. */
  sections?: readonly CatalogSection[];
  onAddItem: (product: Product) => void;
  onShowItemInfo?: (product: Product) => void;
  voiceSearch?: boolean;
  /** Shows the "Article libre" button. */
  onFreeItem?: () => void;
}

/** Between the tabs and the tiles. */
const GAP = 8;
/** A narrower catalogue has no room for a line of words and a whole search beside each other. */
const ROOM_FOR_BOTH = 640;
const NO_SECTIONS: readonly CatalogSection[] = [];

/** The products of an order screen: search, categories and tiles. What a tap does is up to the screen. */
export function CatalogPanel(props: CatalogPanelProps) {
  const {
    topBanner,
    search,
    categories,
    activeCategoryId,
    activeSubCategoryId = null,
    isLoading,
    displayedItems,
    sections = NO_SECTIONS,
  } = props;
  // A phone held sideways has one line for the search and the tabs, so that its height is left to the tiles.
  const isLow = useMediaQuery(SIDEWAYS_PHONE);
  const isVertical = useStore(deviceSettingsStore, (state) => state.catalogLayout === "vertical") && !isLow;
  // Whoever asks for the open category once more knows its tiles by heart, and where they are when it begins.
  const [visit, setVisit] = useState(0);
  const onSelect = useLatestCallback((id: string) => {
    setVisit((before) => before + 1);
    props.onSelectCategory(id);
  });
  const onSelectSub = useLatestCallback(props.onSelectSubCategory);
  const onAdd = useLatestCallback(props.onAddItem);
  const onShowInfo = useLatestCallback(props.onShowItemInfo);
  // The category tabs come and go together with the tiles.
  const searched = useSearched(search);

  const [bodyRef, body] = useAreaSize();
  const [tabsRef, tabsSize] = useAreaSize(activeCategoryId);
  // Of the tiles without a picture. A search finds those of many categories.
  const ground: Record<`--${string}`, string> = {
    "--tile-accent": categoryAccentColor(searched ? 0 : categories.findIndex(({ id }) => id === activeCategoryId)),
  };
  const isBrowsing = !isLoading && searched === "" && categories.length > 0;
  const hasTabs = isBrowsing && !isLow;
  const isNarrow = body !== null && body.width < ROOM_FOR_BOTH;
  // On a low screen it would repeat what the tiles, the bill's title and the navigation say.
  const hasBanner = Boolean(topBanner) && !isLoading && !isLow;
  // A word that is searched for has a line of its own on a small screen: the categories have left theirs.
  const isSearchAlone = isNarrow && !isBrowsing;
  const tabs = {
    categories,
    activeId: activeCategoryId,
    activeSubId: activeSubCategoryId,
    onSelect,
    ...(props.onSelectSubCategory ? { onSelectSub } : {}),
  };
  // Worked out and not measured: the tiles of a search then know their place before the tabs have left.
  const shownTabs = hasTabs ? tabsSize : undefined;
  const taken = {
    width: shownTabs && isVertical ? shownTabs.width + GAP : 0,
    height: shownTabs && !isVertical ? shownTabs.height + GAP : 0,
  };

  const sectionItemCount = sections.reduce((sum, section) => sum + section.items.length, 0);

  const content = () => {
    if (isLoading) return <LoadingTiles />;

    if (props.loadError && categories.length === 0) {
      return (
        <div className="flex flex-1 items-center justify-center p-4">
          <ErrorRetry
            message={tr("Impossible de charger le menu")}
            onRetry={() => props.onRetry?.()}
            isRetrying={isLoading}
          />
        </div>
      );
    }

    if (props.hasResults || sectionItemCount > 0) {
      return body && (!hasTabs || tabsSize) ? (
        <TileArea
          width={body.width - taken.width}
          height={body.height - taken.height}
          place={`${visit}/${activeCategoryId}/${activeSubCategoryId}/${searched}`}
          isSearch={searched !== ""}
          showImages={props.showImages}
          extraTiles={props.extraTiles}
          extraTileCount={props.extraTileCount ?? 0}
          items={displayedItems}
          sections={sections}
          onAdd={onAdd}
          onShowInfo={props.onShowItemInfo ? onShowInfo : undefined}
        />
      ) : null;
    }

    return (
      <EmptyState className="flex-1" title={props.emptyMessage} description={props.emptyHint}>
        {searched === "" && props.emptyAction}
      </EmptyState>
    );
  };

  return (
    // Above the cart: the browser looks for what a finger hit from the top, and would go through all its lines first.
    <div className="relative z-1 flex h-full min-h-0 min-w-0 flex-1 flex-col gap-3 p-3 max-sm:gap-2 max-sm:pt-2 max-sm:pb-1 md:p-4 sideways:gap-2 sideways:p-2">
      {/* One line, however many offers run: one that begins moves no dish away from a hand that knows its place. */}
      <div className={cn("flex shrink-0 items-center gap-3", isSearchAlone && "flex-wrap-reverse")}>
        {hasBanner && <div className="min-w-0 flex-1">{topBanner}</div>}
        <div
          className={cn(
            "flex min-h-11 items-center gap-2",
            isSearchAlone ? "min-w-0 basis-full" : hasBanner ? "shrink-0" : "min-w-0 flex-1",
          )}
        >
          {!isLoading && (
            <SearchRow
              {...props}
              isSmall={isBrowsing && (isLow || (isNarrow && hasBanner))}
              hasWords={!isNarrow && !isLow}
            />
          )}
          {isLow && isBrowsing && <CategoryLine {...tabs} />}
        </div>
      </div>
      <div
        ref={bodyRef}
        data-taps="choose"
        className={cn("flex min-h-0 flex-1", !isVertical && "flex-col")}
        style={{ gap: GAP, ...ground }}
      >
        {hasTabs && (
          <div ref={tabsRef} className={cn("flex min-h-0 shrink-0", !isVertical && "flex-col")}>
            <CategoryTabs {...tabs} orientation={isVertical ? "vertical" : "horizontal"} />
          </div>
        )}
        {content()}
      </div>
    </div>
  );
}

/** Where it is small, the field is as wide as its icon until somebody types. */
function SearchRow({
  search,
  onSearchChange,
  voiceSearch = true,
  onFreeItem,
  isSmall,
  hasWords,
}: CatalogPanelProps & { isSmall: boolean; hasWords: boolean }) {
  const { isSupported, isListening, transcript, start, stop, resetTranscript } = useVoiceInput();
  useEffect(() => {
    if (transcript === "") return;
    onSearchChange(transcript);
    resetTranscript();
  }, [transcript, onSearchChange, resetTranscript]);

  const voiceLabel = isListening ? tr("Arreter la dictee") : tr("Rechercher a la voix");

  return (
    <>
      <ClearableSearchInput
        containerClassName={isSmall ? "w-11 shrink-0 focus-within:w-40" : "w-60 min-w-0 grow"}
        value={search}
        onChange={onSearchChange}
        onClear={() => onSearchChange("")}
        data-scans
        // On a phone it comes where its cross was, and the next dish may be searched for too.
        data-taps="look"
        placeholder={tr("Rechercher un article...")}
        className={isSmall ? "not-focus:px-0 not-focus:placeholder:text-transparent" : undefined}
      />
      {voiceSearch && isSupported && (
        <button
          type="button"
          aria-label={voiceLabel}
          title={voiceLabel}
          aria-pressed={isListening}
          onClick={() => void (isListening ? stop() : start())}
          className={cn(
            ds.iconButton,
            "border border-border bg-surface",
            isListening && "animate-pulse border-error-solid bg-error-solid text-white",
          )}
        >
          <Mic aria-hidden size={20} />
        </button>
      )}
      {onFreeItem && (
        <POSButton
          variant="secondary"
          size="sm"
          onClick={onFreeItem}
          className={cn("min-w-11 shrink-0", hasWords && "px-4")}
        >
          <PencilLine aria-hidden size={18} />
          <span className={hasWords ? "" : "sr-only"}>{tr("Article libre")}</span>
        </POSButton>
      )}
    </>
  );
}

const LoadingTiles = () => (
  <div
    role="status"
    aria-label={tr("Chargement...")}
    className="grid flex-1 content-start gap-2"
    style={{ gridTemplateColumns: "repeat(auto-fill, minmax(140px, 1fr))" }}
  >
    {Array.from({ length: 9 }, (_, index) => (
      <div key={index} className="h-44 animate-pulse rounded-md bg-surface-2" />
    ))}
  </div>
);
