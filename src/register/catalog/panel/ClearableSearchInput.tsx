import { cn, SearchInput, type SearchInputProps } from "@/ui/kit";

/** The search field of the order screens: as high as a finger needs. */
export const ClearableSearchInput = ({ className, ...rest }: SearchInputProps) => (
  <SearchInput autoComplete="off" enterKeyHint="search" {...rest} className={cn("h-11 text-base", className)} />
);
