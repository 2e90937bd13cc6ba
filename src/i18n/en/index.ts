import { appTexts } from "./app";
import { assistantTexts } from "./back_office_assistant";
import { backOfficeCustomersTexts } from "./back_office_customers";
import { kioskTexts } from "./back_office_kiosks";
import { backOfficeMenuTexts } from "./back_office_menu";
import { optionsTexts } from "./back_office_options";
import { printingScreensTexts } from "./back_office_printing";
import { settingsScreensTexts } from "./back_office_settings";
import { statsTexts } from "./back_office_stats";
import { stockTexts } from "./back_office_stock";
import { teamTexts } from "./back_office_team";
import { coreTexts } from "./core";
import { customersTexts } from "./customers";
import { diningTexts } from "./dining";
import { displaysTexts } from "./displays";
import { floorTexts } from "./floor";
import { kitchenTexts } from "./kitchen";
import { ordersTexts } from "./orders";
import { paymentsTexts } from "./payments";
import { printingTexts } from "./printing";
import { registerTexts } from "./register";
import { serverTexts } from "./server";
import { settingsTexts } from "./settings";
import { tablesTexts } from "./tables";
import { uiTexts } from "./ui";

/** One file a folder of the source, so that a text and its English stand near each other. */
export const englishTexts: Readonly<Record<string, string>> = {
  "fr-FR": "en-GB",
  ...coreTexts,
  ...appTexts,
  ...uiTexts,
  ...registerTexts,
  ...paymentsTexts,
  ...printingTexts,
  ...settingsTexts,
  ...ordersTexts,
  ...tablesTexts,
  ...kitchenTexts,
  ...floorTexts,
  ...diningTexts,
  ...settingsScreensTexts,
  ...backOfficeMenuTexts,
  ...stockTexts,
  ...printingScreensTexts,
  ...optionsTexts,
  ...customersTexts,
  ...backOfficeCustomersTexts,
  ...displaysTexts,
  ...kioskTexts,
  ...statsTexts,
  ...teamTexts,
  ...assistantTexts,
  ...serverTexts,
};
