import { useRef, useState } from "react";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import {
  convertHeicToJpeg,
  type UploadClient,
  uploadErrorMessage,
  uploadImage,
  validateImageFile,
} from "@/core/uploads/imageUpload";
import { currentPhotoToFile } from "./currentPhoto";

export interface ImageFieldOptions {
  value: string | null | undefined;
  onChange: (url: string | null) => void | Promise<void>;
  onUploadingChange?: (uploading: boolean) => void;
  client?: UploadClient;
}

/** The work behind an image field: one operation at a time, and every failure ends as a text under the field. */
export function useImageField({ value, onChange, onUploadingChange, client }: ImageFieldOptions) {
  const [busy, setBusyState] = useState(false);
  const [error, setError] = useState<string>();
  /** The picture in the crop dialog, as chosen and before any crop. */
  const [source, setSource] = useState<File>();
  const lastUpload = useRef<{ url: string; source: File }>(undefined);

  const setBusy = (next: boolean) => {
    setBusyState(next);
    onUploadingChange?.(next);
  };

  const begin = () => {
    setError(undefined);
    setBusy(true);
  };

  const fail = (thrown: unknown) => {
    setError(uploadErrorMessage(thrown));
    setBusy(false);
  };

  return {
    busy,
    error,
    source,
    chooseFile: async (file: File) => {
      const problem = validateImageFile(file);
      setError(problem);
      if (problem) return;

      begin();

      try {
        setSource(await convertHeicToJpeg(file));
      } catch (thrown) {
        fail(thrown);
      }
    },
    upload: async (file: File) => {
      setBusy(true);

      try {
        const url = await uploadImage(file, client);
        await onChange(url);
        lastUpload.current = { url, source: source ?? file };
        setBusy(false);
      } catch (thrown) {
        fail(thrown);
      }

      setSource(undefined);
    },
    cancelCrop: () => {
      setSource(undefined);
      setBusy(false);
    },
    /** Starts from the whole picture when it is still at hand, not from the square made of it. */
    cropAgain: async () => {
      begin();

      try {
        const last = lastUpload.current;
        setSource(
          last && last.url === value
            ? last.source
            : await convertHeicToJpeg(await currentPhotoToFile(resolveApiImageUrl(value) ?? "")),
        );
      } catch (thrown) {
        fail(thrown);
      }
    },
    remove: async () => {
      begin();

      try {
        await onChange(null);
        setSource(undefined);
        lastUpload.current = undefined;
        setBusy(false);
      } catch (thrown) {
        fail(thrown);
      }
    },
  };
}
