import {
  ChevronDown,
  CircleHelp,
  Keyboard,
  LifeBuoy,
  type LucideIcon,
  ReceiptText,
  Scale,
  ShieldCheck,
} from "lucide-react";
import type { ReactNode } from "react";
import { getPlatform } from "@/core/platform/platform";
import { PUBLISHER, versionOrDefault } from "@/core/product/legal";
import { APP_VERSION } from "@/core/product/product";
import { tr } from "@/i18n";
import { PageHeader, Panel } from "@/ui/kit";
import { fiscalCompliance, legalBlocks, questions, shortcuts, ticketKinds } from "./helpContent";

function Section({ icon: Icon, title, children }: { icon: LucideIcon; title: string; children: ReactNode }) {
  return (
    <Panel as="section" padding="lg">
      <h2 className="mb-3 flex items-center gap-2.5 font-display text-lg font-semibold text-main">
        <Icon aria-hidden size={20} className="text-action-text" />
        {title}
      </h2>
      {children}
    </Panel>
  );
}

const Shortcuts = () => (
  <dl className="grid gap-x-6 gap-y-2.5 sm:grid-cols-2">
    {shortcuts().map(({ key, action }) => (
      <div key={key} className="flex items-center gap-3">
        <dt>
          <kbd className="inline-grid h-8 min-w-14 place-items-center rounded-sm border border-b-2 border-border bg-surface-2 px-2 font-mono text-sm font-bold">
            {key}
          </kbd>
        </dt>
        <dd className="text-sm text-main">{action}</dd>
      </div>
    ))}
  </dl>
);

const Questions = () => (
  <div className="divide-y divide-border">
    {questions().map(({ question, answer }) => (
      <details key={question} className="group">
        <summary className="focus-halo flex min-h-12 list-none items-center gap-3 rounded-sm py-2 text-sm font-semibold text-main [&::-webkit-details-marker]:hidden">
          <span
            aria-hidden
            className="grid size-6 shrink-0 place-items-center rounded-full bg-action/12 text-xs font-bold text-action-text"
          >
            ?
          </span>
          <span className="min-w-0 flex-1">{question}</span>
          <ChevronDown
            aria-hidden
            size={18}
            className="shrink-0 text-muted transition-transform group-open:rotate-180"
          />
        </summary>
        <p className="pb-4 ps-9 text-sm leading-relaxed text-muted">{answer}</p>
      </details>
    ))}
  </div>
);

const TicketKinds = () => (
  <dl className="flex flex-col gap-2.5 text-sm">
    {ticketKinds().map(({ label, description }) => (
      <div key={label} className="flex gap-4">
        <dt className="w-28 shrink-0 font-bold text-main">{label}</dt>
        <dd className="min-w-0 text-muted">{description}</dd>
      </div>
    ))}
  </dl>
);

const LegalBlocks = () => (
  <div className="flex flex-col gap-4 text-xs leading-relaxed text-muted">
    {legalBlocks().map(({ title, body, contact }) => (
      <div key={title}>
        <h3 className="font-bold text-main">{title}</h3>
        <p>{body}</p>
        {contact && <p>{`Contact : ${contact}`}</p>}
      </div>
    ))}
  </div>
);

export function HelpPage() {
  return (
    <div className="h-full overflow-y-auto bg-background">
      <div className="mx-auto flex w-full max-w-3xl flex-col gap-4 px-4 py-6">
        <PageHeader
          title={tr("Aide")}
          subtitle={tr("Version {{p0}} — Plateforme : {{p1}}", {
            p0: versionOrDefault(APP_VERSION),
            p1: getPlatform(),
          })}
        />
        <Section icon={Keyboard} title={tr("Raccourcis clavier")}>
          <Shortcuts />
        </Section>
        <Section icon={CircleHelp} title={tr("Questions frequentes")}>
          <Questions />
        </Section>
        <Section icon={ReceiptText} title={tr("Types de tickets")}>
          <TicketKinds />
        </Section>
        <Section icon={LifeBuoy} title={tr("Support")}>
          <p className="text-sm text-muted">
            {tr("Pour toute question ou probleme technique :")}{" "}
            <strong className="font-semibold text-main">{PUBLISHER.supportEmail}</strong>
          </p>
        </Section>
        <Section icon={ShieldCheck} title={tr("Conformite fiscale")}>
          <p className="text-xs leading-relaxed text-muted">{fiscalCompliance()}</p>
        </Section>
        <Section icon={Scale} title={tr("Mentions legales")}>
          <LegalBlocks />
        </Section>
      </div>
    </div>
  );
}
