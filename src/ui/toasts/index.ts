export { ToastContainer } from "./ToastContainer";
export { ToastItem } from "./ToastItem";
