export { ImageCropModal } from "./ImageCropModal";
export { ImageUpload } from "./ImageUpload";
