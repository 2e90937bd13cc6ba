import { useLoaded } from "@/ui/page/useLoaded";

export interface AsyncData<T> {
  data: T | null;
  failed: boolean;
  loading: boolean;
}

/** The figures of one card or tab. The last ones stay while the next are on their way; a late answer is dropped. */
export function useAsyncData<T>(load: () => Promise<T>, dependencies: readonly unknown[] = []): AsyncData<T> {
  const { value, error, isLoading } = useLoaded(JSON.stringify(dependencies), load, { keepsLast: true });
  const failed = Boolean(error);
  return { data: failed ? null : (value ?? null), failed, loading: isLoading };
}
