export { readFileAsDataUrl } from "@/core/uploads/imageUpload";
export { adminNotifStore } from "./adminNotifStore";
export { MenuImageUpload } from "./MenuImageUpload";
export { type MenuApiClient, MenuApiClientProvider, sendOrQueueMutation, useMenuApiClient } from "./MenuApiClient";
export { buildTempCategory, buildTempProduct, type CategoryInput, makeOfflineTempId, type ProductInput } from "./tempRecords";
