/**
 * The pictures of the demo menu, drawn here: flat shapes on a quiet ground, legible at the size of a tile.
 * Each drawing takes the colours that tell one dish from its neighbour.
 */

type Colours = readonly [main: string, second?: string, third?: string];

/**
 * Shared pieces come first in a drawing, because SVG paints later shapes over earlier ones. The
 * plate is centred at 100, 104 in the 200 by 200 square that the drawings are made for, and its
 * shadow is black at about 13 percent.
 */
const plate = `<ellipse cx="100" cy="112" rx="78" ry="70" fill="#0002"/><circle cx="100" cy="104" r="74" fill="#fff"/><circle cx="100" cy="104" r="56" fill="#f4f1ea"/>`;
/**
 * The filling is painted last, over the inside of the bowl. It has to sit around y 92, where the
 * opening is centred, or it will seem to float.
 */
const bowl = (filling: string) =>
  `<ellipse cx="100" cy="162" rx="58" ry="8" fill="#0002"/><path d="M28 92h144c0 42-30 68-72 68S28 134 28 92z" fill="#fff"/><ellipse cx="100" cy="92" rx="72" ry="22" fill="#efeae0"/>${filling}`;
/**
 * A soft shadow on the ground. The width is a radius, so 60 makes it 120 wide.
 */
const shadow = (width = 40) => `<ellipse cx="100" cy="176" rx="${width}" ry="7" fill="#0002"/>`;
/**
 * The leaf grows 34 to the right from x, y and turns about that point, clockwise for positive
 * degrees. Translate stands before rotate so that the turn does not move the starting point.
 */
const leaf = (x: number, y: number, turn = 0, colour = "#5f9e54") =>
  `<path transform="translate(${x} ${y}) rotate(${turn})" d="M0 0c10-14 26-14 34-4-8 12-24 14-34 4z" fill="${colour}"/>`;
const dot = (x: number, y: number, r: number, colour: string) =>
  `<circle cx="${x}" cy="${y}" r="${r}" fill="${colour}"/>`;

/**
 * Each entry returns SVG shapes without the outer element, which picture and poster add. Second
 * and third colours have defaults, or are not used, so a dish may give the main one alone. The
 * satisfies check keeps the exact key names, from which Drawing is made.
 */
const DRAWINGS = {
  // The grill marks are translucent black, so they darken whatever main colour is given. The side
  // colour goes to the two bars next to the meat.
  meat: ([main, side = "#e9b949"]) =>
    `${plate}<path d="M58 104c-4-26 20-42 44-38 22 4 38 18 34 40-4 20-26 26-44 24-18 0-32-8-34-26z" fill="${main}"/><path d="M74 98l18-18M88 110l24-26M106 114l18-18" stroke="#0003" stroke-width="6" stroke-linecap="round"/><rect x="112" y="118" width="40" height="9" rx="4" transform="rotate(-24 112 118)" fill="${side}"/><rect x="108" y="132" width="40" height="9" rx="4" transform="rotate(-12 108 132)" fill="${side}"/>${leaf(56, 138, 12)}`,
  // The second colour tints only the leaf; the eye and the yellow slice are fixed.
  fish: ([main, side = "#8fb96a"]) =>
    `${plate}<path d="M50 106c18-28 58-32 84-8l20-14-4 30 2 18-20-10c-26 20-64 14-82-16z" fill="${main}"/>${dot(70, 100, 5, "#2b3a42")}<path d="M88 88c8 10 8 26 0 36M108 86c8 12 8 28 0 40" stroke="#fff6" stroke-width="5" fill="none"/>${leaf(84, 146, -8, side)}${dot(140, 136, 11, "#f3d34a")}`,
  // The strands are open curves drawn as strokes. Fill is off for the group, as each curve would
  // otherwise be filled in as a solid shape.
  pasta: ([main, sauce = "#d8563c", top = "#5f9e54"]) =>
    `${plate}<g fill="none" stroke="${main}" stroke-width="9" stroke-linecap="round"><path d="M58 108c10-34 74-36 84-2"/><path d="M64 122c14-30 58-32 72 0"/><path d="M74 134c10-20 42-22 52 0"/><path d="M62 94c20-24 58-22 76 0"/></g><path d="M76 92c8-16 40-16 48 0 4 14-8 22-24 22s-28-8-24-22z" fill="${sauce}"/>${leaf(86, 94, -10, top)}`,
  // Painted from the upper bun downwards, except that the cheese comes after the meat so that its
  // corners hang over it.
  burger: ([meat, cheese = "#f2b632", bun = "#d99a4e"]) =>
    `${shadow(60)}<path d="M40 92c0-34 26-50 60-50s60 16 60 50z" fill="${bun}"/><g fill="#fbe9c6"><ellipse cx="78" cy="64" rx="5" ry="3"/><ellipse cx="100" cy="56" rx="5" ry="3"/><ellipse cx="122" cy="66" rx="5" ry="3"/><ellipse cx="98" cy="76" rx="5" ry="3"/></g><path d="M36 94h128l-10 12-14-6-14 8-16-8-14 8-16-8-14 8-16-6z" fill="#79b35a"/><rect x="38" y="108" width="124" height="20" rx="10" fill="${meat}"/><path d="M42 106h116l-20 16-14-10-18 8z" fill="${cheese}"/><path d="M40 132h120v12c0 14-10 22-24 22H64c-14 0-24-8-24-22z" fill="${bun}"/>`,
  // The front of the bread is painted after the filling and hides its lower edge, which makes the
  // filling look tucked in. Only the front takes the bread colour; the back is fixed.
  pita: ([meat, bread = "#e3b877"]) =>
    `${shadow(60)}<path d="M26 100c4-40 36-60 74-60s70 20 74 60c-28 14-120 14-148 0z" fill="#c9975a"/>${leaf(40, 92, -40)}${leaf(70, 70, -24, "#7fb96a")}${leaf(112, 66, 10)}${leaf(136, 84, 30, "#7fb96a")}${dot(62, 92, 14, "#d8563c")}${dot(142, 94, 13, "#d8563c")}<path d="M74 104c-6-18 4-32 14-30 8-10 22-8 26 0 12 0 18 14 12 30z" fill="${meat}"/><path d="M84 92l12-10M102 94l14-12" stroke="#0003" stroke-width="5" stroke-linecap="round"/><path d="M26 100c28 10 120 10 148 0 0 42-32 68-74 68s-74-26-74-68z" fill="${bread}"/><g fill="#0001"><ellipse cx="66" cy="128" rx="11" ry="7"/><ellipse cx="104" cy="144" rx="14" ry="8"/><ellipse cx="138" cy="124" rx="10" ry="6"/></g>`,
  // The main colour is the dot in the middle, with the third colour inside it and once more beside
  // it. The second makes the two dots at the sides.
  salad: ([main, second = "#d8563c", third = "#f3d34a"]) =>
    bowl(
      `${leaf(40, 88, -18)}${leaf(62, 80, -8, "#7fb96a")}${leaf(96, 78, 4)}${leaf(124, 86, 14, "#7fb96a")}${leaf(74, 96, 6, "#4f8c49")}${dot(70, 90, 9, second)}${dot(128, 92, 9, second)}${dot(100, 88, 11, main)}${dot(100, 88, 5, third)}${dot(84, 102, 6, third)}`,
    ),
  // The swirl is translucent white unless a second colour is given, so it suits a soup of any
  // colour.
  soup: ([main, second = "#fff8"]) =>
    bowl(
      `<ellipse cx="100" cy="93" rx="60" ry="16" fill="${main}"/><path d="M72 93c14-8 26 6 40-2 8-4 14-2 18 2" stroke="${second}" stroke-width="5" fill="none" stroke-linecap="round"/>${leaf(92, 92, -6)}`,
    ),
  // The shadow is the board's own rectangle moved down by 8. Main colours the three slices, second
  // the two wedges and third the three small dots.
  board: ([main, second = "#f0cf7a", third = "#8a4b52"]) =>
    `<rect x="34" y="52" width="132" height="104" rx="18" fill="#0002" transform="translate(0 8)"/><rect x="34" y="52" width="132" height="104" rx="18" fill="#c58d55"/><rect x="94" y="30" width="12" height="28" rx="6" fill="#c58d55"/>${dot(66, 82, 17, main)}${dot(94, 78, 17, main)}${dot(80, 102, 17, main)}<path d="M116 76l36 12-34 20z" fill="${second}"/><path d="M112 118l38 4-16 20-26-4z" fill="${second}"/>${dot(62, 132, 8, third)}${dot(78, 136, 8, third)}${dot(70, 122, 8, third)}${leaf(122, 64, -20)}`,
  // One shell is drawn around its own origin and placed three times, the outer two tilted by 20
  // degrees to either side. Only the flesh takes the colour.
  oyster: ([main]) =>
    `${plate}${[
      [76, 84, -20],
      [124, 84, 20],
      [100, 126, 0],
    ]
      .map(
        ([x, y, turn]) =>
          `<g transform="translate(${x} ${y}) rotate(${turn})"><path d="M0-26c18 0 24 18 20 32-4 12-12 18-20 18s-16-6-20-18c-4-14 2-32 20-32z" fill="#7d8a8f"/><path d="M0-18c12 0 16 12 14 22-2 10-8 14-14 14s-12-4-14-14c-2-10 2-22 14-22z" fill="${main}"/>${dot(3, 4, 5, "#fff")}</g>`,
      )
      .join("")}`,
  // The sticks come before the box, which covers their lower ends.
  fries: ([main, box = "#d8563c"]) =>
    `${shadow(44)}<g fill="${main}"><rect x="62" y="46" width="12" height="70" rx="3" transform="rotate(-8 68 80)"/><rect x="78" y="34" width="12" height="80" rx="3"/><rect x="94" y="42" width="12" height="80" rx="3"/><rect x="110" y="32" width="12" height="80" rx="3" transform="rotate(4 116 70)"/><rect x="126" y="48" width="12" height="70" rx="3" transform="rotate(10 132 80)"/></g><path d="M52 92c16 14 80 14 96 0l-12 76H64z" fill="${box}"/>`,
  // The second colour is used twice, for the top face and for the band through the side, so the
  // two match.
  cake: ([main, second = "#fff4e0", top = "#c94a4a"]) =>
    `${plate}<path d="M52 96l82-26 16 26z" fill="${second}"/><path d="M52 96h98v36H52z" fill="${main}"/><path d="M52 110h98v7H52z" fill="${second}"/>${dot(120, 74, 9, top)}`,
  // The top ellipse is 12 narrower on either side than the one below, which leaves a rim of the
  // main colour in view.
  cream: ([main, top = "#a8662a"]) =>
    `${shadow(56)}<path d="M44 104h112l-10 46c-2 12-10 18-22 18H76c-12 0-20-6-22-18z" fill="#fff"/><path d="M62 116v40M82 116v46M100 116v48M118 116v46M138 116v40" stroke="#e8e2d6" stroke-width="5"/><ellipse cx="100" cy="104" rx="56" ry="18" fill="${main}"/><ellipse cx="100" cy="102" rx="44" ry="12" fill="${top}"/>`,
  // The three scoops are painted before the cup, which covers their undersides. The third colour
  // is the scoop in the middle, higher than the others.
  ice: ([main, second = "#f6dfa8", third = "#8a5a3c"]) =>
    `${shadow(30)}${dot(76, 78, 25, main)}${dot(124, 78, 25, second)}${dot(100, 58, 25, third)}<path d="M46 86h108c0 30-22 46-54 46S46 116 46 86z" fill="#dfeef2"/><rect x="95" y="130" width="10" height="34" fill="#dfeef2"/><rect x="72" y="162" width="56" height="9" rx="4" fill="#dfeef2"/>`,
  // The small shape on the drink is drawn only when a foam colour is given. A plain coffee passes
  // the main colour alone.
  cup: ([main, foam = ""]) =>
    `<ellipse cx="96" cy="160" rx="70" ry="12" fill="#0002"/><ellipse cx="96" cy="154" rx="70" ry="12" fill="#fff"/><path d="M134 92c30-6 34 36-2 38" stroke="#fff" stroke-width="10" fill="none"/><path d="M46 82h96c0 42-14 66-48 66S46 124 46 82z" fill="#fff"/><ellipse cx="94" cy="82" rx="48" ry="13" fill="#efeae0"/><ellipse cx="94" cy="83" rx="41" ry="9" fill="${main}"/>${foam ? `<path d="M94 90c-14-6-14-14-4-12 4 0 4 4 4 4s0-4 6-4c8 0 8 8-6 12z" fill="${foam}"/>` : ""}<path d="M80 60c-8-10 8-14 0-26M104 60c-8-10 8-14 0-26" stroke="#fff9" stroke-width="5" fill="none" stroke-linecap="round"/>`,
  // The second colour is for the two cubes and the third for the fruit on the rim. The straw is
  // last, so it crosses everything.
  glass: ([main, second = "#fff5", fruit = "#f3d34a"]) =>
    `${shadow(32)}<path d="M64 42h72l-8 128H72z" fill="#fff7"/><path d="M67 70h66l-6 96H73z" fill="${main}"/><rect x="78" y="80" width="20" height="20" rx="4" fill="${second}" transform="rotate(-12 88 90)"/><rect x="102" y="92" width="20" height="20" rx="4" fill="${second}" transform="rotate(10 112 102)"/>${dot(132, 46, 17, fruit)}${dot(132, 46, 11, "#fff6")}<path d="M96 120L112 22" stroke="#fff" stroke-width="6" stroke-linecap="round"/>`,
  // The handle is painted first so that the mug covers its ends, and the foam last so that it
  // spills over the rim.
  beer: ([main, foam = "#fffaf0"]) =>
    `${shadow(38)}<path d="M134 84h14c14 0 16 10 16 24s-4 28-18 28h-12" stroke="#fff9" stroke-width="11" fill="none"/><path d="M56 62h80v94c0 8-6 14-14 14H70c-8 0-14-6-14-14z" fill="${main}"/><path d="M76 92v56M96 92v56M116 92v56" stroke="#fff4" stroke-width="8" stroke-linecap="round"/><path d="M50 66c-4-18 14-24 22-18 6-14 28-14 34-2 12-8 34 0 32 20-2 10-14 12-20 6-6 8-20 8-26 0-8 10-24 8-28 0-8 4-14 0-14-6z" fill="${foam}"/>`,
  // The glass begins at y 34 and the wine at y 62, so the glass looks partly filled.
  wine: ([main]) =>
    `${shadow(32)}<path d="M62 34h76c6 46-8 76-38 76S56 80 62 34z" fill="#fff8"/><path d="M62 62h76c-2 30-14 46-38 46S64 92 62 62z" fill="${main}"/><path d="M96 108h8v50h-8z" fill="#fff"/><rect x="70" y="158" width="60" height="10" rx="5" fill="#fff"/>`,
  // Main colours the whole bottle below its cap. The lines on the label are translucent and stay
  // readable on a light label colour.
  bottle: ([main, label = "#fff"]) =>
    `${shadow(26)}<rect x="90" y="26" width="20" height="14" rx="3" fill="#3d4a52"/><path d="M90 40h20v22c0 10 14 16 14 34v64c0 8-4 12-12 12H88c-8 0-12-4-12-12V96c0-18 14-24 14-34z" fill="${main}"/><rect x="76" y="106" width="48" height="36" fill="${label}"/><path d="M84 118h32M84 128h22" stroke="#0002" stroke-width="4"/>`,
  // The second colour is the fruit on the rim; its leaf keeps the default green.
  cocktail: ([main, fruit = "#d8563c"]) =>
    `${shadow(30)}<path d="M42 48h116l-54 62h-8z" fill="#fff8"/><path d="M58 62h84l-38 44h-8z" fill="${main}"/><path d="M96 106h8v52h-8z" fill="#fff"/><rect x="72" y="158" width="56" height="9" rx="4" fill="#fff"/>${dot(140, 46, 13, fruit)}${leaf(122, 38, -30)}`,
  // A stack of two: each pancake is a fixed brown ellipse for the edge with one in the main colour
  // 8 or 12 above it. The topping lies over the upper one.
  pancake: ([main, top = "#7a4326"]) =>
    `${plate}<ellipse cx="100" cy="122" rx="52" ry="15" fill="#c98a3f"/><ellipse cx="100" cy="110" rx="52" ry="15" fill="${main}"/><ellipse cx="100" cy="98" rx="52" ry="15" fill="#c98a3f"/><ellipse cx="100" cy="90" rx="52" ry="15" fill="${main}"/><path d="M64 88c10-10 62-10 72 0 4 10-8 8-10 18-2 8-10 6-12-2-8 4-20 6-28-2-4 8-10 4-10-2-2-6-14-4-12-12z" fill="${top}"/>`,
} satisfies Record<string, (colours: Colours) => string>;

/**
 * Follows the keys of DRAWINGS, so a menu that names a drawing that does not exist fails the type
 * check.
 */
export type Drawing = keyof typeof DRAWINGS;

/** A picture as a data URL: it needs no file, and shows without a network. */
export function picture(drawing: Drawing, ground: string, ...colours: string[]): string {
  // Without colours the main one is grey. Missing others stay undefined, which lets the drawing's
  // own defaults apply, and colours after the third are ignored.
  const [main = "#888", ...more] = colours;
  // The ground is painted first. With a viewBox and no width or height, the picture scales to the
  // tile that shows it.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 200"><rect width="200" height="200" fill="${ground}"/>${DRAWINGS[drawing]([main, ...more] as unknown as Colours)}</svg>`;
  // The encoding is needed because the colours contain #, which would otherwise start the fragment
  // of the URL and cut the picture off.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}

/** A drawing as a picture for the screens turned to customers: large, on a table seen from above. */
export function poster(drawing: Drawing, ground: string, glow: string, ...colours: string[]): string {
  const [main = "#888", ...more] = colours;
  // Scatters 26 crumbs round the middle of the 260 square by arithmetic instead of chance, so the
  // same arguments give the same data URL.
  const crumbs = Array.from({ length: 26 }, (_, index) => {
    // A step of 2.4 radians is about 137.5 degrees, so neighbours in the list land far apart and
    // no spokes appear.
    const turn = index * 2.4;
    // Five rings, from 96 to 132 away. The outermost reaches just past half the width, so a crumb
    // there can be cut by the edge.
    const distance = 96 + (index % 5) * 9;

    // Index 1 lies at 53, 201 with radius 2 in translucent white; even indexes are translucent
    // black.
    return dot(
      Math.round(130 + Math.cos(turn) * distance),
      Math.round(130 + Math.sin(turn) * distance),
      1 + (index % 3),
      index % 2 ? "#fff5" : "#0002",
    );
  }).join("");
  // The glow colour fades into the ground colour from a point a little above the middle. The
  // crumbs are painted before the drawing, which is moved by 30 and 32 so that its 200 square sits
  // near the centre of the 260 one. The fixed size of 1040 is four times the viewBox.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1040" height="1040" viewBox="0 0 260 260"><defs><radialGradient id="g" cx=".5" cy=".42" r=".75"><stop stop-color="${glow}"/><stop offset="1" stop-color="${ground}"/></radialGradient></defs><rect width="260" height="260" fill="url(#g)"/>${crumbs}<g transform="translate(30 32)">${DRAWINGS[drawing]([main, ...more] as unknown as Colours)}</g></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}

/** The demo restaurant's sign: a market stall's awning. */
export const COMPTOIR_LOGO = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400" viewBox="0 0 100 100"><circle cx="50" cy="50" r="50" fill="#8f2f2a"/><circle cx="50" cy="50" r="45" fill="none" stroke="#f6e3c5" stroke-width="1.5"/><path d="M24 34h52l6 18H18z" fill="#f6e3c5"/><path d="M37 34h13v18H33zM63 34h13l6 18H67z" fill="#d8563c"/><g fill="#f6e3c5"><path d="M18 52h16a8 8 0 0 1-16 0zM50 52h17a8.500 8.500 0 0 1-17 0z"/></g><g fill="#d8563c"><path d="M34 52h16a8 8 0 0 1-16 0zM67 52h15a7.500 7.500 0 0 1-15 0z"/></g><path d="M27 64h46v4H27zM30 68h4v12h-4zM66 68h4v12h-4z" fill="#f6e3c5"/></svg>`,
)}`;
