export interface PendingAnswer<T> {
  promise: Promise<T>;
  resolve: (value: T) => void;
  reject: (error: Error) => void;
}

/** An answer that comes when and how the test says. */
export function pendingAnswer<T>(): PendingAnswer<T> {
  let settle: Omit<PendingAnswer<T>, "promise"> | undefined;
  const promise = new Promise<T>((resolve, reject) => {
    settle = { resolve, reject };
  });

  return { promise, resolve: (value) => settle?.resolve(value), reject: (error) => settle?.reject(error) };
}
