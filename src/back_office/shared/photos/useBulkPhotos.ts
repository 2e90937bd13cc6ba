import { useState } from "react";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { convertHeicToJpeg, uploadErrorMessage, uploadImage, validateImageFile } from "@/core/uploads/imageUpload";
import { tr } from "@/i18n";

export interface PhotoEntry {
  productId: string;
  /** The picture as it is shown: the chosen file while it is sent, then the stored one. Empty for a refused file. */
  url: string;
  status: "uploading" | "uploaded" | "saved" | "error";
  error?: string;
}

/** One picture a record, each on its own way: what happens to one is shown in its row and stops no other. */
export function useBulkPhotos(write: (id: string, image: string) => Promise<unknown>) {
  const [entries, setEntries] = useState<ReadonlyMap<string, PhotoEntry>>(new Map());
  /** A photo may still be converted while the next one is chosen: each has its turn to be cropped. */
  const [crops, setCrops] = useState<ReadonlyArray<{ productId: string; file: File }>>([]);
  const cropNext = () => setCrops(([, ...others]) => others);
  const [saving, setSaving] = useState<{ done: number; total: number }>();
  const put = (entry: PhotoEntry) => setEntries((current) => new Map(current).set(entry.productId, entry));
  const fail = (productId: string, error: string) => put({ productId, url: "", status: "error", error });
  const ready = [...entries.values()].filter(({ status }) => status === "uploaded");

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
    readyCount: ready.length,
    hasErrors: [...entries.values()].some(({ status }) => status === "error"),
    isUploading: [...entries.values()].some(({ status }) => status === "uploading"),
    take: async (productId: string, file: File) => {
      const problem = validateImageFile(file);
      if (problem) return fail(productId, problem);

      try {
        const converted = await convertHeicToJpeg(file);
        setCrops((current) => [...current, { productId, file: converted }]);
      } catch (error) {
        fail(productId, uploadErrorMessage(error));
      }
    },
    upload,
    cancelCrop: cropNext,
    drop: (productId: string) =>
      setEntries((current) => {
        const next = new Map(current);
        next.delete(productId);
        return next;
      }),
    /** Gives back how many were saved and how many were not. */
    save: async () => {
      let failed = 0;

      for (const [index, entry] of ready.entries()) {
        setSaving({ done: index, total: ready.length });

        try {
          await write(entry.productId, entry.url);
          put({ ...entry, status: "saved" });
        } catch (error) {
          failed += 1;
          put({ ...entry, status: "error", error: apiErrorMessage(error, tr("Save echec")) });
        }
      }

      setSaving(undefined);
      return { saved: ready.length - failed, failed };
    },
  };
}
