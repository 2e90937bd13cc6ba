/*
 * Runs playCustomers as a command, with runDemoCommand as its frame.
 */
import { runDemoCommand } from "./commands";
import { playCustomers } from "./onlineOrders";

runDemoCommand(playCustomers);
