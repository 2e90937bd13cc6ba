import type { ProductGroup } from "../productGroups";
import type { LoyaltyForm } from "./loyaltyForm";
import type { LoyaltySettings } from "./loyaltySettings";

/** What the rule of each kind of program is typed with. */
export interface RuleFormProps {
  form: LoyaltyForm;
  saved: LoyaltySettings;
  /** Undefined while the menu could not be read. */
  groups: readonly ProductGroup[] | undefined;
  onChange: (changes: Partial<LoyaltyForm>) => void;
}
