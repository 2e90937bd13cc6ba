import { CircleHelp, ExternalLink, FileText, Info, type LucideIcon, Mail, ShieldCheck } from "lucide-react";
import { useNavigate } from "react-router";
import { getLegalLinks, type LegalLink, versionOrDefault } from "@/core/product/legal";
import { APP_VERSION } from "@/core/product/product";
import { tr } from "@/i18n";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { guardedNavigate } from "@/ui/unsaved";
import { AssistantGroup } from "./AssistantGroup";

const ICONS: Readonly<Record<LegalLink["icon"], LucideIcon>> = {
  shield: ShieldCheck,
  fileText: FileText,
  helpCircle: CircleHelp,
  mail: Mail,
};

/** The mail application takes the window's place; a page opens beside the till and learns nothing of it. */
function openExternalLink(url: string) {
  if (url.startsWith("mailto:")) window.location.href = url;
  else window.open(url, "_blank", "noopener,noreferrer");
}

export function HelpSection() {
  const navigate = useNavigate();

  return (
    <>
      <SettingsSection title={tr("Aide")}>
        <SettingsRow
          icon={<CircleHelp aria-hidden size={20} />}
          label={tr("Aide & documentation")}
          onClick={() => guardedNavigate(() => void navigate("/help"))}
        />
        <SettingsRow
          icon={<Info aria-hidden size={20} />}
          label={tr("A propos & mentions legales")}
          onClick={() => guardedNavigate(() => void navigate("/about"))}
        />
      </SettingsSection>
      <AssistantGroup />
      <SettingsSection title={tr("Application")}>
        <SettingsRow label={tr("Version")}>{versionOrDefault(APP_VERSION)}</SettingsRow>
      </SettingsSection>
      <SettingsSection title={tr("Documents et contact")}>
        {getLegalLinks().map(({ url, label, icon }) => {
          const Icon = ICONS[icon];

          return (
            <SettingsRow
              key={icon}
              icon={<Icon aria-hidden size={20} />}
              label={label}
              onClick={() => openExternalLink(url)}
            >
              <ExternalLink aria-hidden size={16} className="text-light" />
            </SettingsRow>
          );
        })}
      </SettingsSection>
    </>
  );
}
