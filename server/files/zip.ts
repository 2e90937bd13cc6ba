import { constants, crc32, deflateRawSync } from "node:zlib";

export interface ZipEntry {
  name: string;
  /** In pieces where the whole is too long for the memory. */
  content: string | Iterable<string>;
}

const VERSION = 20;
const UTF8_NAMES = 0x0800;
/** The lengths follow the content: nobody knows them before it is written. */
const LENGTHS_FOLLOW = 0x0008;
const DEFLATED = 8;
/** 1 January 1980: the files carry no time of their own. */
const NO_DATE = 0x21;
/** What ends a text that was packed piece by piece: an empty last block. */
const LAST_BLOCK = Buffer.from([3, 0]);

interface Lengths {
  crc: number;
  packed: number;
  size: number;
}

/** What both the entry and the directory say of it. */
function describe(name: Buffer, flags: number, { crc, packed, size }: Lengths): Buffer {
  const described = Buffer.alloc(26);
  described.writeUInt16LE(VERSION, 0);
  described.writeUInt16LE(UTF8_NAMES | flags, 2);
  described.writeUInt16LE(DEFLATED, 4);
  described.writeUInt16LE(NO_DATE, 8);
  described.writeUInt32LE(crc, 10);
  described.writeUInt32LE(packed, 14);
  described.writeUInt32LE(size, 18);
  described.writeUInt16LE(name.length, 22);
  return described;
}

/** The bytes of one entry; gives back what the directory says of it. */
function* entryOf(name: Buffer, content: ZipEntry["content"]): Generator<Buffer, Buffer> {
  const mark = Buffer.from("PK\u0003\u0004", "latin1");
  if (typeof content === "string") {
    const text = Buffer.from(content);
    const packed = deflateRawSync(text);
    const described = describe(name, 0, { crc: crc32(text), packed: packed.length, size: text.length });
    yield Buffer.concat([mark, described, name, packed]);
    return described;
  }
  const lengths: Lengths = { crc: 0, packed: 0, size: 0 };
  yield Buffer.concat([mark, describe(name, LENGTHS_FOLLOW, lengths), name]);
  for (const piece of content) {
    const text = Buffer.from(piece);
    const packed = deflateRawSync(text, { level: constants.Z_BEST_SPEED, finishFlush: constants.Z_SYNC_FLUSH });
    lengths.crc = crc32(text, lengths.crc);
    lengths.packed += packed.length;
    lengths.size += text.length;
    yield packed;
  }
  lengths.packed += LAST_BLOCK.length;
  const end = Buffer.alloc(12);
  end.writeUInt32LE(lengths.crc, 0);
  end.writeUInt32LE(lengths.packed, 4);
  end.writeUInt32LE(lengths.size, 8);
  yield Buffer.concat([LAST_BLOCK, Buffer.from("PK\u0007\u0008", "latin1"), end]);
  return describe(name, LENGTHS_FOLLOW, lengths);
}

/** A zip archive of texts, as spreadsheet files are, piece by piece. */
export function* zip(entries: readonly ZipEntry[]): Generator<Buffer> {
  const directory: Buffer[] = [];
  let offset = 0;
  for (const { name, content } of entries) {
    const position = Buffer.alloc(14);
    position.writeUInt32LE(offset, 10);
    const pieces = entryOf(Buffer.from(name), content);
    let piece = pieces.next();
    for (; !piece.done; piece = pieces.next()) {
      offset += piece.value.length;
      yield piece.value;
    }
    directory.push(Buffer.concat([Buffer.from("PK\u0001\u0002", "latin1"), Buffer.from([VERSION, 0]), piece.value, position, Buffer.from(name)]));
  }
  const index = Buffer.concat(directory);
  const end = Buffer.alloc(18);
  end.writeUInt16LE(entries.length, 4);
  end.writeUInt16LE(entries.length, 6);
  end.writeUInt32LE(index.length, 8);
  end.writeUInt32LE(offset, 12);
  yield Buffer.concat([index, Buffer.from("PK\u0005\u0006", "latin1"), end]);
}
