export { ImageCropModal, type ImageCropModalProps } from "./ImageCropModal";
export { ImageUpload, type ImageUploadProps } from "./ImageUpload";
