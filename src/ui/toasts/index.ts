export { MessagesAbout } from "./MessagesAbout";
export { ToastContainer } from "./ToastContainer";
export { Message } from "./ToastItem";
