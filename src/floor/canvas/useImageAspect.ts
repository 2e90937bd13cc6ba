import { useState } from "react";

/** The height of an image for a width of 1, once it has loaded. Give `onLoad` to the image that shows it. */
export function useImageAspect(url: string | undefined): {
  aspect: number | null;
  onLoad: (event: { currentTarget: HTMLImageElement }) => void;
} {
  const [loaded, setLoaded] = useState<{ url: string; aspect: number }>();

  return {
    aspect: loaded && loaded.url === url ? loaded.aspect : null,
    onLoad: ({ currentTarget: { naturalWidth, naturalHeight } }) => {
      if (url && naturalWidth > 0) setLoaded({ url, aspect: naturalHeight / naturalWidth });
    },
  };
}
