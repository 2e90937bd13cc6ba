import { tr } from "@/i18n";
import { ds } from "@/ui/kit";
import { CustomersScope } from "../CustomersScope";
import { CustomerGroupsManager } from "./CustomerGroupsManager";

export const CustomerGroupsSection = () => (
  <section className="flex flex-col gap-3">
    <h2 className={ds.text.sectionTitle}>{tr("Groupes clients")}</h2>
    <CustomersScope>
      <CustomerGroupsManager />
    </CustomersScope>
  </section>
);
