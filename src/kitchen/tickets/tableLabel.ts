import { tr } from "@/i18n";

/** What messages call a table's ticket. They speak of "la commande …": a bare "5" would send somebody to look for the ticket of order 5. */
export const tableLabel = (name: string): string => (/^\d/.test(name.trim()) ? tr("Table {{p0}}", { p0: name.trim() }) : name);
