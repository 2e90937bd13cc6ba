import { coreTexts } from "./core";
import { appTexts } from "./app";
import { uiTexts } from "./ui";
import { registerTexts } from "./register";
import { paymentsTexts } from "./payments";
import { printingTexts } from "./printing";
import { settingsTexts } from "./settings";
import { ordersTexts } from "./orders";
import { tablesTexts } from "./tables";
import { kitchenTexts } from "./kitchen";
import { floorTexts } from "./floor";
import { diningTexts } from "./dining";
import { printingScreensTexts } from "./back_office_printing";
import { settingsScreensTexts } from "./back_office_settings";
import { backOfficeMenuTexts } from "./back_office_menu";
import { stockTexts } from "./back_office_stock";
import { optionsTexts } from "./back_office_options";
import { backOfficeCustomersTexts } from "./back_office_customers";
import { customersTexts } from "./customers";
import { displaysTexts } from "./displays";
import { kioskTexts } from "./back_office_kiosks";
import { statsTexts } from "./back_office_stats";
import { teamTexts } from "./back_office_team";
import { assistantTexts } from "./back_office_assistant";
import { serverTexts } from "./server";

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
