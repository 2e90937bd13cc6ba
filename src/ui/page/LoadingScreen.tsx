import { LoaderCircle } from "lucide-react";
import { tr } from "@/i18n";

/** Fills the space it is given, or the whole window. */
export function LoadingScreen({ fullScreen = false, label }: { fullScreen?: boolean; label?: string }) {
  return (
    <div
      role="status"
      className={`flex flex-col items-center justify-center gap-4 bg-background p-6 text-center text-muted ${fullScreen ? "min-h-dvh w-full" : "h-full min-h-0 w-full flex-1"}`}
    >
      <LoaderCircle aria-hidden className="size-8 animate-spin text-action-text motion-reduce:animate-none" />
      <p className="text-sm font-medium">{label ?? tr("Chargement")}</p>
    </div>
  );
}
