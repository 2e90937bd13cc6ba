import { type ReactNode, useRef, useState } from "react";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { floorPlan } from "@/tables/floor/floorPlan";
import type { FloorRoom } from "@/tables/store/floorData";
import { currentPhotoToFile } from "@/ui/image/currentPhoto";
import { BackgroundCropDialog } from "./BackgroundCropDialog";

interface CropRequest {
  /** An address that lasts as long as the dialog. */
  source: string;
  roomId: string;
}

export interface BackgroundImage {
  pickFile: () => void;
  cropCurrent: () => void;
  /** The hidden file field and the dialog. The screen places them in its view. */
  parts: ReactNode;
}

const sayFailed = () => toast(tr("Image impossible à importer (illisible ou trop lourde)"), "error");

/** Gives a room a picture: picked, cropped and made small. */
export function useBackgroundImage(room: FloorRoom | undefined): BackgroundImage {
  const field = useRef<HTMLInputElement>(null);
  const [request, setRequest] = useState<CropRequest | null>(null);
  const ask = (file: Blob, roomId: string) => setRequest({ source: URL.createObjectURL(file), roomId });

  const close = () => {
    if (request) URL.revokeObjectURL(request.source);
    setRequest(null);
  };

  return {
    pickFile: () => field.current?.click(),
    cropCurrent: () => {
      const url = resolveApiImageUrl(room?.backgroundUrl);
      if (url && room) currentPhotoToFile(url).then((file) => ask(file, room.id), sayFailed);
    },
    parts: (
      <>
        <input
          ref={field}
          type="file"
          accept="image/*"
          hidden
          aria-label={tr("Importer une image")}
          onChange={(event) => {
            const file = event.target.files?.[0];
            if (file && room) ask(file, room.id);
            // The same file may be chosen again.
            event.target.value = "";
          }}
        />
        {request && (
          <BackgroundCropDialog
            key={request.source}
            source={request.source}
            onCancel={close}
            onConfirm={(backgroundUrl) => {
              floorPlan.updateRoom(request.roomId, { backgroundUrl });
              close();
            }}
            onError={() => {
              close();
              sayFailed();
            }}
          />
        )}
      </>
    ),
  };
}
