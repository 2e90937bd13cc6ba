import { type ReactNode, useEffect, useId, useRef } from "react";
import { DialogFrame } from "@/ui/dialogs";
import { CloseButton, cn, ds } from "@/ui/kit";
import { useFloatingPlace } from "@/ui/page/floatingPlace";
import { SIDEWAYS_PHONE, useMediaQuery } from "@/ui/page/useMediaQuery";
import { guardedNavigate } from "@/ui/unsaved";

interface SidePanelProps {
  title: string;
  subtitle?: ReactNode;
  /** Beside the close button: the save that is always in reach. */
  actions?: ReactNode;
  tabs?: ReactNode;
  footer?: ReactNode;
  children: ReactNode;
  /** What is shown now, such as the tab: another one starts at its top. */
  shown?: string;
  onClose: () => void;
  /** What the close button says, where "close" alone is too little. */
  closeLabel?: string;
}

function PanelContent({
  titleId,
  title,
  subtitle,
  actions,
  tabs,
  footer,
  children,
  shown,
  onClose,
  closeLabel,
}: SidePanelProps & { titleId?: string }) {
  const content = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    for (const { current } of [content, body]) if (current) current.scrollTop = 0;
  }, [shown]);

  return (
    <>
      <div className="shrink-0 border-b border-border bg-surface">
        <div className="flex items-center gap-2 py-2 ps-4 pe-2">
          <div className="min-w-0 flex-1">
            <h2 id={titleId} className={cn(ds.text.dialogTitle, "line-clamp-2 leading-tight break-words")}>
              {title}
            </h2>
            {subtitle && <div className="text-xs text-muted">{subtitle}</div>}
          </div>
          {actions}
          <CloseButton label={closeLabel} onClick={onClose} />
        </div>
        {tabs}
      </div>
      {/* A phone held sideways has no height for a foot that stays. */}
      <div ref={body} className="flex min-h-0 flex-1 flex-col sideways:block sideways:overflow-y-auto">
        <div ref={content} className="min-h-0 flex-1 overflow-y-auto overscroll-contain p-4 sideways:overflow-visible">
          {children}
        </div>
        {footer && <footer className="shrink-0 border-t border-border bg-surface p-3">{footer}</footer>}
      </div>
    </>
  );
}

const Sheet = (props: SidePanelProps) => (
  <DialogFrame label={props.title} side="bottom" onDismiss={props.onClose}>
    <PanelContent {...props} />
  </DialogFrame>
);

function Column(props: SidePanelProps) {
  const titleId = useId();
  const width = useMediaQuery("(min-width: 1280px)") ? "min(520px, 90vw)" : "min(480px, 90vw)";
  // On a phone held sideways it has the whole screen.
  const end = useMediaQuery(SIDEWAYS_PHONE) ? "0px" : width;
  // Below that it lies over the list, as the sheet does on a phone.
  useFloatingPlace({ end, coversNavigation: !useMediaQuery("(min-width: 1024px)") });

  return (
    <aside
      aria-labelledby={titleId}
      style={{ width }}
      className="absolute inset-y-0 end-0 z-20 flex shrink-0 flex-col border-s border-border bg-background text-main shadow-float animate-column-in sideways:fixed sideways:inset-0 sideways:z-40 sideways:w-full! lg:static lg:z-auto lg:shadow-none"
    >
      <PanelContent {...props} titleId={titleId} />
    </aside>
  );
}

/** An editor beside its list, or a sheet over it where there is no room for both. Closing it with edits asks first. */
export function SidePanel({ onClose, ...props }: SidePanelProps) {
  const isNarrow = useMediaQuery("(max-width: 639px)");
  const close = () => guardedNavigate(onClose);
  return isNarrow ? <Sheet {...props} onClose={close} /> : <Column {...props} onClose={close} />;
}
