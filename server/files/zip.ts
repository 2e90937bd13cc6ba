import { constants, crc32, deflateRawSync } from "node:zlib";
import { Zip, type ZipInputFile } from "fflate";

export interface ZipEntry {
  name: string;
  /** In pieces where the whole is too long for the memory. */
  content: string | Iterable<string>;
}

/**
 * Packed and summed up by Node's own zlib: written in JavaScript, that takes many times as long for a year of sales.
 */
class PackedFile implements ZipInputFile {
  /** Deflated. */
  readonly compression = 8;
  /**
   * Lengths follow: without this mark the description before the file differs from the one at the end, and strict
   * spreadsheet programs call the file damaged.
   */
  readonly flag = 4;
  /** Zip files know no earlier date. Without one, two downloads of the same figures would differ. */
  readonly mtime = new Date(1980, 0, 1);
  size = 0;
  crc = 0;
  ondata?: NonNullable<ZipInputFile["ondata"]>;

  constructor(readonly filename: string) {}

  push(piece: Uint8Array, isLast: boolean): void {
    this.size += piece.length;
    this.crc = crc32(piece, this.crc);
    this.ondata?.(
      null,
      deflateRawSync(piece, {
        level: constants.Z_BEST_SPEED,
        finishFlush: isLast ? constants.Z_FINISH : constants.Z_SYNC_FLUSH,
      }),
      isLast,
    );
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
    const file = new PackedFile(name);
    archive.add(file);

    for (const piece of typeof content === "string" ? [content] : content) {
      file.push(Buffer.from(piece), false);
      yield* written.splice(0);
    }

    file.push(new Uint8Array(), true);
  }

  archive.end();
  yield* written.splice(0);
}
