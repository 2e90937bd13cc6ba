import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { CartStore } from "../cart/CartStore";

/**
 * Points belong to whoever's phone they were found by: they leave the cart with that customer. An order under edit
 * keeps the use it was paid with and takes no other. This holds whatever part of the register is on screen.
 */
function dropForeignLoyalty() {
  const { loyalty, customer, setLoyalty } = CartStore.getState();
  if (loyalty && (editingOrderStore.getState().editingOrder || loyalty.phone !== customer?.phone?.trim()))
    setLoyalty(null);
}

CartStore.subscribe(dropForeignLoyalty);
editingOrderStore.subscribe(dropForeignLoyalty);
dropForeignLoyalty();
