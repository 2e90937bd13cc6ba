/*
 * Packs two sheets, unzips them with another library's reader and checks the XML inside.
 */
import { strFromU8, unzipSync } from "fflate";
import { expect, it } from "vitest";
import { spreadsheet } from "./spreadsheet";

it("packs short and long sheets so that both are read back whole", () => {
  // A generator instead of an array, with enough rows to be written in many parts.
  const long = function* () {
    for (let n = 0; n < 20_000; n++) yield [`Crème brûlée n° ${n}`, n];
  };

  const file = Buffer.concat([
    ...spreadsheet([
      { name: "Court", rows: [["=1+1", null]] },
      { name: "Long", rows: long() },
    ]),
  ]);
  // A missing sheet reads as empty text, so the expectations below fail on it.
  const read = (name: string) => strFromU8(unzipSync(file)[`xl/worksheets/${name}.xml`] ?? new Uint8Array());
  expect(read("sheet1")).toContain(">=1+1</t>");
  expect(read("sheet2").match(/<row /g)).toHaveLength(20_000);
  expect(read("sheet2")).toMatch(
    /Crème brûlée n° 19999<\/t><\/is><\/c><c r="B20000"><v>19999<\/v><\/c><\/row><\/sheetData><\/worksheet>$/,
  );
});
