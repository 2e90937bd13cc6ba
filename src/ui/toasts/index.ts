export { ToastContainer } from "./ToastContainer";
