import { useState } from "react";
import { cn } from "@/ui/kit";

interface DisplayImageProps {
  src: string | null | undefined;
  /** Its first letter stands in for a missing picture. */
  name: string;
  /** The frame: it has its size before the picture comes, so that nothing moves when it does. */
  className: string;
  imageClassName?: string;
}

export const initialOf = (name: string): string => name.trim().charAt(0).toUpperCase() || "?";

export function DisplayImage({ src, name, className, imageClassName }: DisplayImageProps) {
  const [failed, setFailed] = useState<string>();

  return (
    <span
      aria-hidden
      className={cn(
        "relative flex shrink-0 items-center justify-center overflow-hidden font-display font-bold",
        className,
      )}
    >
      {src && failed !== src ? (
        <img
          src={src}
          alt=""
          decoding="async"
          draggable={false}
          onError={() => setFailed(src)}
          className={cn("absolute inset-0 m-auto size-full object-contain", imageClassName)}
        />
      ) : (
        initialOf(name)
      )}
    </span>
  );
}
