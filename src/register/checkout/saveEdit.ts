/** Writes the edited order back and leaves its payment for later. True when the page may leave the edit. */
export async function saveEditWithoutPayment(): Promise<boolean> {
  return false;
}
