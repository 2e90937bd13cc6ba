import { ImageUpload, type ImageUploadProps } from "@/ui/image";
import { useMenuApiClient } from "./MenuApiClient";

/** The image field of the menu's forms: its photos go the way that the administration was given. */
export function MenuImageUpload(props: Omit<ImageUploadProps, "client">) {
  return <ImageUpload {...props} client={useMenuApiClient()} />;
}
