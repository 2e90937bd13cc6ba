import type { PricedMenu } from "@/back_office/shared/prices/usePriceDrafts";
import { plural } from "@/core/lib/text";
import { tr } from "@/i18n";

/** Whoever looks at one menu may mean to take the article out of that menu alone. */
export const deletionQuestion = (count: number, menu: PricedMenu): string =>
  menu
    ? tr("Supprimer {{p0}} article{{p1}} de tout le restaurant, et pas seulement du menu « {{p2}} » ?", {
        p0: count,
        p1: plural(count),
        p2: menu.name,
      })
    : tr("Supprimer {{p0}} article{{p1}} ?", { p0: count, p1: plural(count) });
