/**
 * For what stands at the end of a dialog's foot, where the cart has its button to pay or to send. The button that adds
 * to the cart stands beside it: who goes on by heart touches another place, and a second tap pays nothing.
 */
export const OVER_CART = "md:order-last md:me-0 md:w-[calc(var(--cart-column-width)-1rem)] md:flex-none md:text-end";
