import { type ReactNode, useMemo, useState } from "react";
import { useStore } from "zustand";
import { tr, trPlural } from "@/i18n";
import { catalogStore } from "@/register/catalog/catalogStore";
import { TILE_GAP } from "@/register/catalog/panel/tileGrid";
import { usePhotoTiles } from "@/register/catalog/usePhotoTiles";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { cn, ds, Panel } from "@/ui/kit";
import {
  computeGridPreview,
  findPreviewTablet,
  GRID_PREVIEW_LAYOUT,
  type GridPreview,
  PREVIEW_CATEGORY_COUNTS,
  PREVIEW_PRODUCT_COUNTS,
  PREVIEW_TABLETS,
} from "./gridPreview";

const PREVIEW_MAX_WIDTH = 560;
const PREVIEW_MAX_HEIGHT = 360;

const PreviewStat = ({ label, value, accent = false }: { label: string; value: ReactNode; accent?: boolean }) => (
  <div className={cn("rounded-md px-3 py-2", accent ? "bg-action/12 text-action-text" : "bg-surface-2 text-main")}>
    <dt className={cn(ds.text.eyebrow, accent && "text-action-text")}>{label}</dt>
    <dd className="font-display text-lg font-bold tabular-nums">{value}</dd>
  </div>
);

interface ChipRowProps<Value> {
  caption?: string;
  label: string;
  choices: ReadonlyArray<{ value: Value; label: string }>;
  value: Value;
  onChange: (value: Value) => void;
}

function ChipRow<Value extends string | number>({ caption, label, choices, value, onChange }: ChipRowProps<Value>) {
  return (
    <div role="group" aria-label={label} className="flex flex-wrap items-center gap-1.5">
      {caption && <span className="me-1 text-sm text-muted">{caption}</span>}
      {choices.map((choice) => (
        <button
          key={choice.value}
          type="button"
          aria-pressed={choice.value === value}
          onClick={() => onChange(choice.value)}
          className={cn(
            "touch-target focus-halo relative h-9 rounded-full border px-3.5 text-sm font-semibold transition-colors",
            choice.value === value
              ? "border-action bg-action text-action-foreground"
              : "border-border text-main can-hover:bg-surface-2",
          )}
        >
          {choice.label}
        </button>
      ))}
    </div>
  );
}

/** The register's screen, to scale. */
function Drawing({
  preview: { device, cart, chipsHeight, zone, layout },
  productCount,
}: {
  preview: GridPreview;
  productCount: number;
}) {
  const { header, margin, search, blockGap, bottomNav } = GRID_PREVIEW_LAYOUT;
  const { columns, rows, tileWidth, tileHeight, compact } = layout;
  const scale = Math.min(1, PREVIEW_MAX_WIDTH / device.width, PREVIEW_MAX_HEIGHT / device.height);
  const searchTop = header + margin;
  const tiles = Array.from({ length: Math.min(productCount, columns * rows) }, (_, index) => ({
    x: margin + (index % columns) * (tileWidth + TILE_GAP),
    y: zone.top + Math.floor(index / columns) * (tileHeight + TILE_GAP),
  }));

  return (
    <svg
      aria-hidden
      viewBox={`0 0 ${device.width} ${device.height}`}
      style={{ width: device.width * scale }}
      className="max-w-full rounded-md border-2 border-main bg-background"
    >
      <rect width={device.width} height={header} className="fill-surface-2" />
      <rect x={device.width - cart} width={cart} height={device.height} className="fill-surface" />
      <line
        x1={device.width - cart}
        x2={device.width - cart}
        y2={device.height}
        strokeWidth={2}
        className="stroke-border"
      />
      <rect x={margin} y={searchTop} width={zone.width} height={search} rx={8} className="fill-surface-2" />
      <rect
        x={margin}
        y={searchTop + search + blockGap}
        width={zone.width}
        height={chipsHeight}
        rx={8}
        className="fill-warning-solid/35"
      />
      <rect
        x={margin}
        y={zone.top}
        width={zone.width}
        height={zone.height}
        strokeWidth={3}
        strokeDasharray="12 8"
        className="fill-none stroke-success"
      />
      {tiles.map(({ x, y }) => (
        <rect
          key={`${x} ${y}`}
          x={x}
          y={y}
          width={tileWidth}
          height={tileHeight}
          rx={8}
          className={compact ? "fill-info-solid/35" : "fill-action/45"}
        />
      ))}
      <rect
        x={(device.width - 330) / 2}
        y={device.height - 8 - bottomNav * 0.7}
        width={330}
        height={bottomNav * 0.7}
        rx={20}
        className="fill-border"
      />
    </svg>
  );
}

const capacity = ({ count, columns, rows }: GridPreview["capacityPhoto"]) =>
  `${count} (${columns} ${tr("col. ×")} ${rows} ${tr("lignes)")}`;

/** How many products fit on which tablet, by the register's own rule. */
export function GridPreviewPanel() {
  const isWanted = useStore(deviceSettingsStore, (state) => state.showProductImages);
  const showImages = usePhotoTiles(useStore(catalogStore, ({ categories }) => categories));
  const [tabletKey, setTabletKey] = useState("air");
  const [productCount, setProductCount] = useState(12);
  const [categoryCount, setCategoryCount] = useState(9);
  const device = findPreviewTablet(tabletKey);
  const preview = useMemo(
    () => computeGridPreview({ device, productCount, categoryCount, showImages }),
    [device, productCount, categoryCount, showImages],
  );
  const { layout, zone, cart } = preview;

  const photos = () => {
    if (showImages) return tr("photos affichées au poste");
    return isWanted ? tr("aucune photo à la carte : tuiles texte") : tr("photos masquées au poste : tuiles texte");
  };

  const counts = (values: readonly number[]) => values.map((value) => ({ value, label: String(value) }));

  return (
    <Panel className="flex flex-col gap-4">
      <div>
        <h3 className={ds.text.sectionTitle}>{tr("Aperçu de la grille · la grille qui ne défile jamais")}</h3>
        <p className="mt-0.5 text-[13px] text-muted">
          {tr("Choisis une tablette et un nombre de produits : la grille se recalcule avec la règle de la caisse.")}
        </p>
      </div>
      <ChipRow
        label={tr("Tablette")}
        choices={PREVIEW_TABLETS.map(({ key, label }) => ({ value: key, label }))}
        value={tabletKey}
        onChange={setTabletKey}
      />
      <ChipRow
        caption={tr("Produits")}
        label={tr("Produits dans la catégorie")}
        choices={counts(PREVIEW_PRODUCT_COUNTS)}
        value={productCount}
        onChange={setProductCount}
      />
      <ChipRow
        caption={tr("Catégories")}
        label={tr("Catégories")}
        choices={counts(PREVIEW_CATEGORY_COUNTS)}
        value={categoryCount}
        onChange={setCategoryCount}
      />
      <Drawing preview={preview} productCount={productCount} />
      <dl className="grid grid-cols-2 gap-2 sm:grid-cols-3">
        <PreviewStat accent label={tr("Mode")} value={layout.compact ? tr("Texte") : tr("Photo")} />
        <PreviewStat label={tr("Grille")} value={`${layout.columns} × ${layout.rows}`} />
        <PreviewStat label={tr("Carte")} value={`${layout.tileWidth} × ${layout.tileHeight}`} />
        <PreviewStat label={tr("Titre")} value={`${layout.titleSize} px`} />
        <PreviewStat label={tr("Prix")} value={`${layout.titleSize + 2} px`} />
        <PreviewStat label={tr("Zone")} value={`${zone.width} × ${zone.height}`} />
      </dl>
      <p className={cn("font-semibold", layout.scrolls ? "text-warning" : "text-success")}>
        {layout.scrolls ? tr("Trop de produits : la grille défile.") : tr("Tout tient sans défiler.")}
      </p>
      <dl className="flex flex-col gap-1 text-sm [&>div]:flex [&>div]:justify-between [&>div]:gap-3 [&_dt]:text-muted">
        <div>
          <dt>{tr("Avec photo, jusqu'à")}</dt>
          <dd className="tabular-nums">{capacity(preview.capacityPhoto)}</dd>
        </div>
        <div>
          <dt>{tr("Sans photo, jusqu'à")}</dt>
          <dd className="tabular-nums">{capacity(preview.capacityText)}</dd>
        </div>
        <div>
          <dt>{trPlural(preview.categoryRows, "Catégories sur {{n}} ligne", "Catégories sur {{n}} lignes")}</dt>
          <dd className="tabular-nums">{`≈ ${preview.chipsPerLine} ${tr("par ligne")}`}</dd>
        </div>
      </dl>
      <p className="text-[13px] text-muted">{`${device.width} × ${device.height} ${tr("px · panier")} ${cart} ${tr("px ·")} ${photos()}.`}</p>
    </Panel>
  );
}
