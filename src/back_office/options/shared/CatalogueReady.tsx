import type { ReactNode } from "react";
import type { CatalogueLists } from "@/back_office/shared/catalogue/useCatalogueLists";
import { ErrorRetry } from "@/ui/kit";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";

/** What is chosen from the menu waits for it: a form without articles would look as if there were none. */
export function CatalogueReady({
  lists: { status, reload },
  children,
}: {
  lists: Pick<CatalogueLists, "status" | "reload">;
  children: ReactNode;
}) {
  if (status === "loading") return <PlaceholderRows count={3} />;
  return status === "failed" ? <ErrorRetry onRetry={() => void reload()} /> : children;
}
