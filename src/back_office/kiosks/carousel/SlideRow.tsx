import { ArrowDown, ArrowUp, GripVertical, Pencil, Trash2 } from "lucide-react";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { tr } from "@/i18n";
import { cn, ds, ToggleSwitch } from "@/ui/kit";
import { type KioskSlide, slideCaption } from "./kioskSlides";

interface SlideRowProps {
  slide: KioskSlide;
  isShown: boolean;
  isDragged: boolean;
  isFirst: boolean;
  isLast: boolean;
  onShow: () => void;
  onMove: (offset: -1 | 1) => void;
  onEdit: () => void;
  onDelete: () => void;
  onToggle: () => void;
  onDragStart: () => void;
  onDragEnd: () => void;
  /** Given while a row is being dragged. */
  onDrop: (() => void) | undefined;
}

export function SlideRow({
  slide,
  isShown,
  isDragged,
  isFirst,
  isLast,
  onShow,
  onMove,
  onEdit,
  onDelete,
  onToggle,
  onDragStart,
  onDragEnd,
  onDrop,
}: SlideRowProps) {
  const { title, enabled } = slide;
  const picture = resolveApiImageUrl(slide.image);
  const caption = slideCaption(slide);

  return (
    // Dragged with a pointer; the two arrows do the same for everybody else.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <li
      draggable
      onDragStart={onDragStart}
      onDragEnd={onDragEnd}
      onDragOver={(event) => onDrop && event.preventDefault()}
      onDrop={(event) => {
        event.preventDefault();
        onDrop?.();
      }}
      className={cn(
        "flex flex-wrap items-center gap-x-2 gap-y-1 rounded-md border bg-surface p-2",
        isShown ? "border-action-text" : "border-border",
        !enabled && "dimmed",
        isDragged && "opacity-30",
      )}
    >
      <GripVertical aria-hidden size={18} className="shrink-0 cursor-grab text-light" />
      {picture && <img src={picture} alt="" draggable={false} className="size-11 shrink-0 rounded-sm object-cover" />}
      <button
        type="button"
        aria-pressed={isShown}
        onClick={onShow}
        className="focus-halo min-h-11 min-w-0 flex-1 basis-32 rounded-sm text-start"
      >
        <span className="block truncate font-semibold">{title}</span>
        {caption && <span className="block truncate text-sm text-muted">{caption}</span>}
      </button>
      <span className="ms-auto flex shrink-0 items-center">
        <button
          type="button"
          aria-label={tr("Monter {{p0}}", { p0: title })}
          disabled={isFirst}
          onClick={() => onMove(-1)}
          className={ds.iconButton}
        >
          <ArrowUp aria-hidden size={18} />
        </button>
        <button
          type="button"
          aria-label={tr("Descendre {{p0}}", { p0: title })}
          disabled={isLast}
          onClick={() => onMove(1)}
          className={ds.iconButton}
        >
          <ArrowDown aria-hidden size={18} />
        </button>
        <button
          type="button"
          aria-label={tr("Modifier {{p0}}", { p0: title })}
          onClick={onEdit}
          className={ds.iconButton}
        >
          <Pencil aria-hidden size={18} />
        </button>
        <button
          type="button"
          aria-label={tr("Supprimer {{p0}}", { p0: title })}
          onClick={onDelete}
          className={cn(ds.iconButton, "text-error")}
        >
          <Trash2 aria-hidden size={18} />
        </button>
        <ToggleSwitch
          size="settings"
          label={`${tr("Afficher")} ${title}`}
          checked={enabled}
          onChange={onToggle}
          className="ms-1"
        />
      </span>
    </li>
  );
}
