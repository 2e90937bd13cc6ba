import type { LucideIcon } from "lucide-react";
import { cn } from "../kit/cn";
import { type Tone, toneBackground } from "./tone";

export function ToneIcon({ tone, icon: Icon, large = false }: { tone: Tone; icon: LucideIcon; large?: boolean }) {
  return (
    <span
      aria-hidden
      className={cn("grid shrink-0 place-items-center text-white", large ? "size-15 rounded-lg" : "size-8 rounded-sm")}
      style={toneBackground(tone)}
    >
      <Icon size={large ? 32 : 18} strokeWidth={1.9} />
    </span>
  );
}
