import { ArrowLeft, CircleHelp, ExternalLink, FileText, type LucideIcon, Mail, ShieldCheck } from "lucide-react";
import type { ReactNode } from "react";
import { currentYear, getLegalLinks, type LegalLink, PUBLISHER, versionOrDefault } from "@/core/product/legal";
import { APP_VERSION, appIconUrl } from "@/core/product/product";
import { tr } from "@/i18n";
import { cn, ds, Panel } from "@/ui/kit";
import { useBack } from "@/ui/page/useBack";
import { OPEN_SOURCE_CREDITS } from "./credits";

const ICONS: Readonly<Record<LegalLink["icon"], LucideIcon>> = {
  shield: ShieldCheck,
  fileText: FileText,
  helpCircle: CircleHelp,
  mail: Mail,
};

/** Leaves the application, which the other side learns nothing about. */
function OutsideLink({
  url,
  label,
  className,
  children,
}: {
  url: string;
  label?: string;
  className: string;
  children: ReactNode;
}) {
  return (
    <a
      href={url}
      aria-label={label}
      target={url.startsWith("mailto:") ? undefined : "_blank"}
      rel="noopener noreferrer"
      className={className}
    >
      {children}
      <ExternalLink aria-hidden size={16} className="shrink-0 text-light" />
    </a>
  );
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section>
    <h2 className={cn(ds.text.eyebrow, "mb-2 px-1")}>{title}</h2>
    {children}
  </section>
);

const rowClass =
  "focus-halo flex min-h-12 items-center gap-3 px-4 py-2 text-start text-sm font-medium text-main transition-colors can-hover:bg-surface-2";

export function AboutPage() {
  const goBack = useBack();

  return (
    <div className="flex h-full min-h-0 flex-col bg-background">
      <header className="flex h-14 shrink-0 items-center gap-2 border-b border-border px-2">
        <button type="button" aria-label={tr("Retour")} title={tr("Retour")} onClick={goBack} className={ds.iconButton}>
          <ArrowLeft aria-hidden size={20} className="rtl:-scale-x-100" />
        </button>
        <h1 className="font-display text-lg font-bold">{tr("A propos")}</h1>
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <div className="mx-auto flex w-full max-w-2xl flex-col gap-8 px-4 py-8">
          <div className="flex flex-col items-center text-center">
            <img
              src={appIconUrl}
              alt=""
              draggable={false}
              width={88}
              height={88}
              className="rounded-xl shadow-raised"
            />
            <p className="mt-4 font-display text-3xl font-bold tracking-wide">{tr("VARNO")}</p>
            <p className="mt-1 text-sm text-muted">
              {tr("Version")} {versionOrDefault(APP_VERSION)}
            </p>
            <p className="mt-1 text-xs text-muted">{tr("Édité par {{p0}}", { p0: PUBLISHER.name })}</p>
          </div>

          <Section title={tr("Mentions legales")}>
            <Panel padding="none" overflow="hidden" className="divide-y divide-border">
              {getLegalLinks().map(({ url, label, icon }) => {
                const Icon = ICONS[icon];

                return (
                  <OutsideLink key={icon} url={url} label={label} className={rowClass}>
                    <Icon aria-hidden size={20} className="shrink-0 text-action-text" />
                    <span className="min-w-0 flex-1 truncate">{label}</span>
                  </OutsideLink>
                );
              })}
            </Panel>
          </Section>

          <Section title={tr("Logiciels libres utilises")}>
            <p className="mb-3 px-1 text-sm leading-relaxed text-muted">
              {tr(
                "Cette application est construite avec les logiciels open source suivants. Merci a leurs auteurs. Les licences completes sont disponibles via les liens ci-dessous.",
              )}
            </p>
            <div className="grid gap-2 sm:grid-cols-2">
              {OPEN_SOURCE_CREDITS.map(({ name, license, url }) => (
                <OutsideLink
                  key={name}
                  url={url}
                  className={cn(rowClass, "rounded-md border border-border bg-surface")}
                >
                  <span className="min-w-0 flex-1">
                    <span className="block truncate">{name}</span>
                    <span className="block text-xs font-normal text-muted">{license}</span>
                  </span>
                </OutsideLink>
              ))}
            </div>
          </Section>

          <footer className="text-center text-xs text-muted">
            {"(c) "}
            {currentYear()} {PUBLISHER.name}. {tr("Tous droits réservés.")}
          </footer>
        </div>
      </div>
    </div>
  );
}
