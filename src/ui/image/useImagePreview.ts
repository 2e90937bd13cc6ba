import { useEffect, useState } from "react";
import { decodeImagePreview, type ImagePreview, previewFailure } from "./cropImage";

interface PreviewState {
  file?: File;
  preview?: ImagePreview;
  error?: string;
}

/** The file's picture, decoded once. A picture that arrives after its file was replaced is thrown away. */
export function useImagePreview(file: File): { preview?: ImagePreview; error?: string; loading: boolean } {
  const [state, setState] = useState<PreviewState>({});
  useEffect(() => {
    let url: string | undefined;
    let stopped = false;

    const release = () => {
      if (url) URL.revokeObjectURL(url);
    };

    decodeImagePreview(file).then(
      (preview) => {
        url = preview.url;
        if (stopped) release();
        else setState({ file, preview });
      },
      (error: unknown) => {
        if (!stopped) setState({ file, error: (error instanceof Error && error.message) || previewFailure() });
      },
    );

    return () => {
      stopped = true;
      release();
    };
  }, [file]);
  return state.file === file ? { preview: state.preview, error: state.error, loading: false } : { loading: true };
}
