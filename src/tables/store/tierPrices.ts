import { withTierDelta } from "@/tables/rules/lines";
import type { TableLine, TableSession } from "./tableData";

type TierDeltaOf = (line: TableLine) => number | null;

let tierDeltaOf: TierDeltaOf = () => null;

/** The menu is known further up. Null: it does not know what the line costs. */
export const tellTierDeltas = (known: TierDeltaOf): void => void (tierDeltaOf = known);

/**
 * Twelve oysters cost less each than one, however they came to be twelve. What is sent costs what the server says.
 */
export function withTierPrices(session: TableSession): TableSession {
  const items = session.items.map((line) =>
    line.sent ? line : withTierDelta(line, tierDeltaOf(line) ?? line.tierDelta ?? 0),
  );

  return items.every((line, index) => line === session.items[index]) ? session : { ...session, items };
}
