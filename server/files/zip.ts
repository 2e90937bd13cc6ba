import { constants, deflateRawSync } from "node:zlib";
import { Zip, ZipPassThrough } from "fflate";

export interface ZipEntry {
  name: string;
  /** In pieces where the whole is too long for the memory. */
  content: string | Iterable<string>;
}

const DEFLATED = 8;
/** The library writes this into the head of each file, but not into the directory at the end: strict spreadsheet programs call a file damaged whose two descriptions differ. */
const LENGTHS_FOLLOW = { flag: 4 };

/** Packed by Node's own zlib: one written in JavaScript takes ten times as long for a year of sales. */
class PackedFile extends ZipPassThrough {
  override compression = DEFLATED;
  /** Zip files know no earlier date. Without one, two downloads of the same figures would differ. */
  override mtime = new Date(1980, 0, 1);

  protected override process(piece: Uint8Array, isLast: boolean): void {
    this.ondata(null, deflateRawSync(piece, { level: constants.Z_BEST_SPEED, finishFlush: isLast ? constants.Z_FINISH : constants.Z_SYNC_FLUSH }), isLast);
  }
}

/** A zip archive of texts, as spreadsheet files are, piece by piece. */
export function* zip(entries: readonly ZipEntry[]): Generator<Uint8Array> {
  const written: Uint8Array[] = [];
  const archive = new Zip((error, bytes) => {
    if (error) throw error;
    written.push(bytes);
  });
  for (const { name, content } of entries) {
    const file: PackedFile = Object.assign(new PackedFile(name), LENGTHS_FOLLOW);
    archive.add(file);
    for (const piece of typeof content === "string" ? [content] : content) {
      file.push(Buffer.from(piece));
      yield* written.splice(0);
    }
    file.push(new Uint8Array(), true);
  }
  archive.end();
  yield* written.splice(0);
}
