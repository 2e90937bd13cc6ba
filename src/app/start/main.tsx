import { createRoot } from "react-dom/client";
import "@/ui/styles/theme.css";

const root = document.getElementById("root");
if (root) createRoot(root).render(<p className="p-6 font-display text-2xl text-main">VARNO</p>);
