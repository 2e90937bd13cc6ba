import {
  BarChart3,
  BookOpenText,
  Boxes,
  type LucideIcon,
  MonitorSmartphone,
  ReceiptText,
  Settings,
  UserRound,
  UsersRound,
} from "lucide-react";
import { toneBackground } from "@/ui/settings";
import type { ModuleKey } from "./modules";

const ICONS: Readonly<Record<ModuleKey, LucideIcon>> = {
  ventes: ReceiptText,
  menu: BookOpenText,
  clients: UserRound,
  stats: BarChart3,
  equipes: UsersRound,
  reglages: Settings,
  borne: MonitorSmartphone,
  stock: Boxes,
};

export function ModuleTile({
  moduleKey,
  label,
  onClick,
}: {
  moduleKey: ModuleKey;
  label: string;
  onClick: () => void;
}) {
  const Icon = ICONS[moduleKey];

  return (
    <button
      type="button"
      onClick={onClick}
      className="group focus-halo flex flex-col items-center gap-2.5 rounded-xl p-3 transition-colors can-hover:bg-surface-2 active:bg-surface-2"
    >
      <span
        aria-hidden
        className="grid aspect-square w-full max-w-24 place-items-center rounded-xl text-white shadow-raised transition-transform group-active:scale-95"
        style={toneBackground(moduleKey === "menu" ? "amber" : moduleKey)}
      >
        <Icon size={38} strokeWidth={1.8} />
      </span>
      <span className="text-sm font-semibold text-main">{label}</span>
    </button>
  );
}
