import type { LucideIcon } from "lucide-react";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";

/** The picture at the head of a row, or the sign of its kind where there is none. */
export function RowPicture({ image, icon: Icon }: { image: string | null | undefined; icon: LucideIcon }) {
  const url = resolveApiImageUrl(image);
  if (url) return <img src={url} alt="" loading="lazy" className="size-14 shrink-0 rounded-md bg-white object-cover" />;

  return (
    <span className="flex size-14 shrink-0 items-center justify-center rounded-md bg-surface-2 text-muted">
      <Icon aria-hidden size={24} />
    </span>
  );
}
