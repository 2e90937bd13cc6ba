// One file for all that stands between a session and its first sale: asking for each part by itself takes a slow
// tablet longer than running them.
export { ManualOrderPage } from "@/register/ManualOrderPage";
export { DashboardPage } from "../layout/DashboardPage";
export { UnsavedChangesDialog } from "@/ui/unsaved";
export { SignedIn } from "./SignedIn";
