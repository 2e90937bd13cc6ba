import { randomUUID } from "node:crypto";
import { createReadStream, existsSync } from "node:fs";
import { mkdir, open, rename, rm, statfs } from "node:fs/promises";
import { join } from "node:path";
import { imageKind, imageTypeOf } from "../files/images";
import type { RouteFamily } from "../kernel/api";
import { ApiError, notFound } from "../kernel/errors";

const MAX_IMAGE_BYTES = 20 * 1024 * 1024;
/** With the form around the image, and enough over to say that it is too large. */
const MAX_REQUEST_BYTES = MAX_IMAGE_BYTES + 5 * 1024 * 1024;
/** Ten thousand photos as tills send them. */
const MAX_RESTAURANT_BYTES = 2 * 1024 ** 3;
/** Photos leave this much of the disk to the sales: a month of them is a tenth of it. */
const RESERVE_BYTES = 512 * 1024 ** 2;
const USED = "upload-bytes";
const STORED_NAME = /^[0-9a-f-]{36}\.[a-z]{3,4}$/;

/** Written aside first: a file that is cut short by a power cut must never carry a name that a record uses. */
async function store(folder: string, name: string, content: Buffer): Promise<void> {
  await mkdir(folder, { recursive: true });
  const draft = join(folder, `${name}.part`);

  try {
    const file = await open(draft, "wx");

    try {
      await file.writeFile(content);
      await file.sync();
    } finally {
      await file.close();
    }

    await rename(draft, join(folder, name));
  } catch (error) {
    await rm(draft, { force: true });
    throw error;
  }
}

/** Photos of products, categories and screens. */
export const uploadRoutes: RouteFamily = (api, { dataDir, store: records }) => {
  const folder = join(dataDir, "uploads");

  const requireRoom = async (restaurantId: string, bytes: number) => {
    if (records.setting(restaurantId, USED, 0) + bytes > MAX_RESTAURANT_BYTES)
      throw new ApiError(413, "TOO_MANY_IMAGES", "La place prévue pour les photos de ce restaurant est pleine.");
    const { bavail, bsize } = await statfs(dataDir);
    if (bavail * bsize - bytes < RESERVE_BYTES)
      throw new ApiError(
        507,
        "DISK_RESERVED",
        "Le disque du serveur est presque plein : la place qui reste est gardée pour les ventes.",
      );
  };

  api.waiting(
    "POST",
    "/api/upload",
    { permission: "anybody", maxBytes: MAX_REQUEST_BYTES },
    async ({ request, restaurantId, once }) => {
      const file = request.isMultipart() ? await request.file() : undefined;
      if (file?.fieldname !== "image") throw new ApiError(400, "NO_IMAGE", "Aucune image reçue");

      const content = await file.toBuffer();
      if (content.length > MAX_IMAGE_BYTES)
        throw new ApiError(413, "IMAGE_TOO_LARGE", "Fichier trop lourd (max 20 MB).");

      const kind = imageKind(content);
      if (!kind)
        throw new ApiError(415, "IMAGE_FORMAT", "Format non supporte. Utilisez JPEG, PNG, WebP, GIF, AVIF ou HEIC.");

      const name = `${randomUUID()}.${kind.extension}`;
      await requireRoom(restaurantId, content.length);
      await store(folder, name, content);
      once(() => void records.saveSetting(restaurantId, USED, records.setting(restaurantId, USED, 0) + content.length));
      return { url: `/uploads/${name}` };
    },
  );

  // Open, because pictures are shown on the customers' screens too. The names cannot be guessed.
  api.open("GET", "/uploads/:name", {}, ({ params, reply }) => {
    const name = params.name ?? "";
    const type = imageTypeOf(name);
    if (!STORED_NAME.test(name) || !type || !existsSync(join(folder, name))) throw notFound("Image");

    void reply.headers({
      "content-type": type,
      "cache-control": "public, max-age=31536000, immutable",
      "x-content-type-options": "nosniff",
      "cross-origin-resource-policy": "cross-origin",
    });
    return createReadStream(join(folder, name));
  });
};
