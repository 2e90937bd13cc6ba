import { Component, type ErrorInfo, type ReactNode } from "react";
import { reportError } from "@/core/errors/reportError";
import { tr } from "@/i18n";
import { EmptyState } from "../kit/EmptyState";
import { POSButton } from "../kit/POSButton";

interface PageBoundaryProps {
  /** The address that is shown: another one gets a new chance. */
  place: string;
  /** Leads to where the till sells; nothing on that page itself. */
  onSell?: (() => void) | undefined;
  children: ReactNode;
}

interface PageBoundaryState {
  place: string;
  hasFailed: boolean;
}

/** Keeps a page that fails while it is drawn to its own place: the rest of the till goes on selling. */
export class PageBoundary extends Component<PageBoundaryProps, PageBoundaryState> {
  override state: PageBoundaryState = { place: this.props.place, hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  static getDerivedStateFromProps({ place }: PageBoundaryProps, state: PageBoundaryState) {
    return place === state.place ? null : { place, hasFailed: false };
  }

  override componentDidCatch(error: Error, info: ErrorInfo) {
    reportError(`page:${this.props.place}`, error);
    console.error("[PageBoundary]", info.componentStack);
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    const { onSell } = this.props;

    return (
      <div role="alert" className="flex size-full flex-col items-center justify-center bg-background">
        <EmptyState
          title={tr("Une erreur est survenue")}
          description={tr("Cet écran ne peut pas être affiché. Le reste de la caisse fonctionne.")}
        >
          <div className="mt-4 flex flex-wrap justify-center gap-2">
            <POSButton variant="secondary" onClick={() => this.setState({ hasFailed: false })}>
              {tr("Reessayer")}
            </POSButton>
            {onSell ? (
              <POSButton onClick={onSell}>{tr("Retour à la caisse")}</POSButton>
            ) : (
              <POSButton onClick={() => globalThis.location.reload()}>{tr("Recharger")}</POSButton>
            )}
          </div>
        </EmptyState>
      </div>
    );
  }
}
