import { cn, ds } from "@/ui/kit";

/** Taller than the fields of the back office: it is used standing, often in a hurry. */
export const FIELD = cn(ds.form.input, "h-12 text-base max-sm:bg-surface");
