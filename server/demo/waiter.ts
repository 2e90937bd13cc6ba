/*
 * Hands playWaiter to runDemoCommand as soon as the module is loaded.
 */
import { runDemoCommand } from "./commands";
import { playWaiter } from "./waiterApp";

runDemoCommand(playWaiter);
