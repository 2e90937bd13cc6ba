// Writes src/register/cart/lines/lineIcons.otf, the icons of a cart line as letters of a typeface:
//
//     node scripts/lineIcons.mjs
//
// Each icon is one path on a field of 24 by 24 (the shapes are those of lucide), drawn with a round pen 2 wide.
import { writeFileSync } from "node:fs";
import { Font, Glyph, Path } from "opentype.js/dist/opentype.mjs";

const ICONS = {
  "×": "M10 11v6M14 11v6M19 6v14a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V6M3 6h18M8 6V4a2 2 0 0 1 2-2h4a2 2 0 0 1 2 2v2",
  "−": "M5 12h14",
  "+": "M5 12h14M12 5v14",
  "≡": "M21 9a2.4 2.4 0 0 0-.706-1.706l-3.588-3.588A2.4 2.4 0 0 0 15 3H5a2 2 0 0 0-2 2v14a2 2 0 0 0 2 2h14a2 2 0 0 0 2-2zM15 3v5a1 1 0 0 0 1 1h5",
  "○": "M2 12a10 10 0 1 0 20 0a10 10 0 1 0-20 0M12 6v6l4 2",
  "%": "M19 5L5 19M4 6.5a2.5 2.5 0 1 0 5 0a2.5 2.5 0 1 0-5 0M15 17.5a2.5 2.5 0 1 0 5 0a2.5 2.5 0 1 0-5 0",
  i: "M2 12a10 10 0 1 0 20 0a10 10 0 1 0-20 0M12 16v-4M12 8h.01",
};
const FIELD = 24;
const SCALE = 100;
const PEN = 1;
const ARGUMENTS = { m: 2, l: 2, h: 1, v: 1, a: 7, z: 0 };

const at = ([x, y], radius, angle) => [x + radius * Math.cos(angle), y + radius * Math.sin(angle)];

/** The middle of the circle on which an arc lies, and where on it the arc begins and ends. */
function circleOf(from, to, radius, isLarge, isClockwise) {
  const chord = Math.hypot(to[0] - from[0], to[1] - from[1]);
  const height = Math.sqrt(Math.max(0, radius ** 2 - (chord / 2) ** 2)) * (isLarge === isClockwise ? -1 : 1);
  const middle = [
    (from[0] + to[0]) / 2 - (height * (to[1] - from[1])) / chord,
    (from[1] + to[1]) / 2 + (height * (to[0] - from[0])) / chord,
  ];
  const [first, last] = (isClockwise ? [from, to] : [to, from]).map(([x, y]) =>
    Math.atan2(y - middle[1], x - middle[0]),
  );

  return { middle, first, last: last > first ? last : last + 2 * Math.PI };
}

/** What the pen leaves behind, piece by piece. All go round the same way, so that they may lie over each other. */
function draw(path) {
  const glyph = new Path();
  const put = ([x, y]) => [Math.round(x * SCALE), Math.round((FIELD - y) * SCALE)];

  // In steps of at most a quarter of a turn: there a curve cannot be told from a circle.
  const turn = (middle, radius, first, last) => {
    const steps = Math.max(1, Math.ceil(Math.abs(last - first) / (Math.PI / 2)));
    const step = (last - first) / steps;
    const reach = (4 / 3) * Math.tan(step / 4) * radius;

    for (let angle = first, left = steps; left > 0; angle += step, left -= 1) {
      const end = angle + step;
      const leave = at(at(middle, radius, angle), reach, angle + Math.PI / 2);
      const arrive = at(at(middle, radius, end), -reach, end + Math.PI / 2);
      glyph.curveTo(...put(leave), ...put(arrive), ...put(at(middle, radius, end)));
    }
  };

  const line = (from, to) => {
    const ahead = Math.atan2(to[1] - from[1], to[0] - from[0]);
    const [right, left] = [ahead - Math.PI / 2, ahead + Math.PI / 2];
    glyph.moveTo(...put(at(from, PEN, right)));
    glyph.lineTo(...put(at(to, PEN, right)));
    turn(to, PEN, right, left);
    glyph.lineTo(...put(at(from, PEN, left)));
    turn(from, PEN, left, left + Math.PI);
    glyph.close();
  };

  const arc = (from, to, radius, isLarge, isClockwise) => {
    const { middle, first, last } = circleOf(from, to, radius, isLarge, isClockwise);
    glyph.moveTo(...put(at(middle, radius + PEN, first)));
    turn(middle, radius + PEN, first, last);
    turn(at(middle, radius, last), PEN, last, last + Math.PI);
    turn(middle, radius - PEN, last, first);
    turn(at(middle, radius, first), PEN, first + Math.PI, first + 2 * Math.PI);
    glyph.close();
  };

  let pen = [0, 0];
  let start = pen;

  for (const [, command, text] of path.matchAll(/([a-z])([^a-z]*)/gi)) {
    const kind = command.toLowerCase();
    const numbers = (text.match(/-?(?:\d+\.?\d*|\.\d+)/g) ?? []).map(Number);
    if (kind === "z") line(pen, start);

    for (let index = 0; index < numbers.length; index += ARGUMENTS[kind]) {
      const values = numbers.slice(index, index + ARGUMENTS[kind]);
      const [x, y] = command === kind ? pen : [0, 0];
      const to = { h: [x + values[0], pen[1]], v: [pen[0], y + values[0]] }[kind] ?? [
        x + values.at(-2),
        y + values.at(-1),
      ];

      if (kind === "m") start = to;
      else if (kind === "a") arc(pen, to, values[0], values[3] === 1, values[4] === 1);
      else line(pen, to);
      pen = to;
    }
  }

  return glyph;
}

const advanceWidth = FIELD * SCALE;
const glyphs = Object.entries(ICONS).map(
  ([letter, path], index) =>
    new Glyph({ name: `icon${index}`, unicode: letter.codePointAt(0), advanceWidth, path: draw(path) }),
);
const font = new Font({
  familyName: "Line icons",
  styleName: "Regular",
  unitsPerEm: FIELD * SCALE,
  ascender: FIELD * SCALE,
  descender: 0,
  glyphs: [new Glyph({ name: ".notdef", advanceWidth, path: new Path() }), ...glyphs],
});

writeFileSync(new URL("../src/register/cart/lines/lineIcons.otf", import.meta.url), Buffer.from(font.toArrayBuffer()));
