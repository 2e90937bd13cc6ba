import { tr } from "@/i18n";

/** The name of a table in messages. They say "la commande …": with a bare "5", somebody would look for the ticket of order 5. */
export const tableLabel = (name: string): string => (/^\d/.test(name.trim()) ? tr("Table {{p0}}", { p0: name.trim() }) : name);
