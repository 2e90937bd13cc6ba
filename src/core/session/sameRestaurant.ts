import { authStore } from "./authStore";

/** Remembers whose till this is. An answer that comes after another restaurant has signed in is not for it. */
export function sameRestaurant(): () => boolean {
  const signedIn = () => authStore.getState().user?.restaurantId;
  const restaurantId = signedIn();
  return () => signedIn() === restaurantId;
}
