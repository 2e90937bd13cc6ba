export { ToastContainer } from "./ToastContainer";
export { useStayingToastsWait, useToastsAtFoot } from "./toastPlace";
