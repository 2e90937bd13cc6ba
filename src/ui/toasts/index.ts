export { ToastContainer } from "./ToastContainer";
export { Message } from "./ToastItem";
