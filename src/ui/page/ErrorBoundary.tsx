import { TriangleAlert } from "lucide-react";
import { Component, type ErrorInfo, type ReactNode } from "react";
import { tr } from "@/i18n";
import { POSButton } from "../kit/POSButton";

interface ErrorBoundaryProps {
  children: ReactNode;
}

/** In place of the till, when it cannot go on until the page is loaded again. */
export const StoppedScreen = ({ title, text }: { title: string; text: string }) => (
  <main
    role="alert"
    className="flex min-h-dvh w-full flex-col items-center justify-center gap-3 bg-background p-6 text-center"
  >
    <span aria-hidden className="flex size-16 items-center justify-center rounded-full bg-error/10 text-error">
      <TriangleAlert size={30} />
    </span>
    <h1 className="mt-2 font-display text-2xl font-bold text-main">{title}</h1>
    <p className="max-w-md text-base text-muted">{text}</p>
    <POSButton className="mt-4" onClick={() => globalThis.location.reload()}>
      {tr("Recharger")}
    </POSButton>
  </main>
);

/** The last resort: a view that fails while it is drawn gives way to this screen, until the page is reloaded. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { error: Error | null }> {
  override state: { error: Error | null } = { error: null };

  static getDerivedStateFromError(error: Error) {
    return { error };
  }

  override componentDidCatch(error: Error, info: ErrorInfo) {
    console.error("[ErrorBoundary] Erreur attrapee:", error, info.componentStack);
  }

  override render() {
    if (!this.state.error) return this.props.children;

    return (
      <StoppedScreen
        title={tr("Une erreur est survenue")}
        text={tr("L'application a rencontre un probleme inattendu.")}
      />
    );
  }
}
