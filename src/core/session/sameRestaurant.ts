import { signedInRestaurant } from "./authStore";

/** Remembers whose till this is. An answer that comes after another restaurant has signed in is not for it. */
export function sameRestaurant(): () => boolean {
  const restaurantId = signedInRestaurant();
  return () => signedInRestaurant() === restaurantId;
}
