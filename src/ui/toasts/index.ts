export { ToastContainer } from "./ToastContainer";
export { useToastsAtFoot } from "./toastPlace";
