import { expect, it } from "vitest";
import { textFinder } from "./text";

it.each([
  ["cafe", "Café gourmand", true],
  ["CAFÉ", "cafe liégeois", true],
  ["oeuf", "Œuf mimosa", true],
  ["œuf", "Oeufs brouillés", true],
  ["", "Terrine", true],
  ["the", "Terrine", false],
  ["cafe", null, false],
])("looks for %j in %j whatever the spelling", (typed, text, isThere) => expect(textFinder(typed)(text)).toBe(isThere));
