import { ImageOff } from "lucide-react";
import { useState } from "react";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";

/** A small picture, or a place of the same size where there is none to show. */
export function OptionThumbnail({ image }: { image: string | null | undefined }) {
  const [broken, setBroken] = useState<string>();
  const url = resolveApiImageUrl(image);
  if (url && url !== broken)
    return (
      <img
        src={url}
        alt=""
        loading="lazy"
        onError={() => setBroken(url)}
        className="size-10 shrink-0 rounded-sm bg-white object-cover"
      />
    );

  return (
    <span className="flex size-10 shrink-0 items-center justify-center rounded-sm bg-surface-2 text-light">
      <ImageOff aria-hidden size={16} />
    </span>
  );
}
