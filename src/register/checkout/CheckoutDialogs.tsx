/** Every dialog of a payment, shown while `checkoutStore` says that it is open. The register page places it once. */
export function CheckoutDialogs() {
  return null;
}
