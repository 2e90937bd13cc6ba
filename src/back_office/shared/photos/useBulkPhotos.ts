import { useState } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { convertHeicToJpeg, uploadErrorMessage, uploadImage, validateImageFile } from "@/core/uploads/imageUpload";
import { tr } from "@/i18n";

export interface PhotoEntry {
  productId: string;
  /** The picture as it is shown: the chosen file while it is sent, then the stored one. Empty without one. */
  url: string;
  /** On its way from the moment when it was chosen. */
  status: "uploading" | "uploaded" | "saved" | "error";
  error?: string;
}

/** One picture a record, each on its own way: what happens to one is shown in its row and stops no other. */
export function useBulkPhotos(write: (id: string, image: string) => Promise<unknown>) {
  const [store] = useState(() => createStore<ReadonlyMap<string, PhotoEntry>>(() => new Map()));
  const entries = useStore(store);
  /** A photo may still be converted while the next one is chosen: each has its turn to be cropped. */
  const [crops, setCrops] = useState<ReadonlyArray<{ productId: string; file: File; before: PhotoEntry | undefined }>>(
    [],
  );
  const cropNext = () => setCrops(([, ...others]) => others);
  const [saving, setSaving] = useState<{ done: number; total: number }>();
  const put = (entry: PhotoEntry) => store.setState(new Map(store.getState()).set(entry.productId, entry), true);
  const fail = (productId: string, error: string) => put({ productId, url: "", status: "error", error });
  const withStatus = (status: PhotoEntry["status"]) =>
    [...store.getState().values()].filter((entry) => entry.status === status);

  const drop = (productId: string) => {
    const others = new Map(store.getState());
    others.delete(productId);
    store.setState(others, true);
  };

  const upload = async (productId: string, file: File) => {
    cropNext();
    const problem = validateImageFile(file);
    if (problem) return fail(productId, problem);

    const preview = URL.createObjectURL(file);
    put({ productId, url: preview, status: "uploading" });

    try {
      put({ productId, url: await uploadImage(file), status: "uploaded" });
    } catch (error) {
      fail(productId, uploadErrorMessage(error));
    } finally {
      URL.revokeObjectURL(preview);
    }
  };

  return {
    entries,
    crop: crops[0],
    saving,
    readyCount: withStatus("uploaded").length,
    isUploading: withStatus("uploading").length > 0,
    take: async (productId: string, file: File) => {
      const problem = validateImageFile(file);
      if (problem) return fail(productId, problem);

      const before = store.getState().get(productId);
      put({ productId, url: "", status: "uploading" });

      try {
        const converted = await convertHeicToJpeg(file);
        setCrops((current) => [...current, { productId, file: converted, before }]);
      } catch (error) {
        fail(productId, uploadErrorMessage(error));
      }
    },
    upload,
    cancelCrop: () => {
      const [given] = crops;
      if (given?.before) put(given.before);
      else if (given) drop(given.productId);
      cropNext();
    },
    drop,
    /** Those too that are still on their way. Gives back how many were saved, and whether that is all of them. */
    save: async () => {
      let saved = 0;

      for (;;) {
        const [entry, ...others] = withStatus("uploaded");
        const onTheirWay = withStatus("uploading").length;
        if (!entry && onTheirWay === 0) break;

        setSaving({ done: saved, total: saved + others.length + onTheirWay + (entry ? 1 : 0) });

        if (!entry) {
          await new Promise<void>((resolve) => {
            const stop = store.subscribe(() => {
              stop();
              resolve();
            });
          });

          continue;
        }

        try {
          await write(entry.productId, entry.url);
          put({ ...entry, status: "saved" });
          saved += 1;
        } catch (error) {
          put({ ...entry, status: "error", error: apiErrorMessage(error, tr("Save echec")) });
        }
      }

      setSaving(undefined);
      return { saved, isAll: withStatus("error").length === 0 };
    },
  };
}
