import {
  BlobReader,
  Reader,
  Uint8ArrayWriter,
  ZipReader,
  ZipWriter,
  configure,
  type FileEntry,
} from '@zip.js/zip.js/lib/zip-core-native.js';

/**
 * The most that is read or written at once, because larger pieces would overload the bridge to the
 * phone's native side.
 */
const PIECE = 1024 * 1024;
configure({ useWebWorkers: false, chunkSize: PIECE });

/** A file, wherever it is stored, that can be read from any position. */
export interface ReadableFile {
  size: number;
  read(from: number, length: number): Promise<Uint8Array>;
}
export type FileContent = string | Uint8Array | Blob | ReadableStream<Uint8Array>;

export interface ArchiveWriter {
  /** Adds a file to the archive. Each waits for those before it. */
  add(name: string, content: FileContent): Promise<void>;
  /** Writes the directory at the end. Without it the archive can't be read. */
  finish(): Promise<void>;
}

export interface Archive {
  /** The size of each file in bytes, by name. */
  members: ReadonlyMap<string, number>;
  /** Rejects at the end if the file was damaged, and at once if it doesn't exist. */
  pour(name: string, into: WritableStream<Uint8Array>): Promise<void>;
  bytes(name: string): Promise<Uint8Array<ArrayBuffer>>;
  text(name: string): Promise<string>;
  /** Reads everything, and rejects if any of it is damaged. */
  check(): Promise<void>;
}

/** Photos are compressed already. Compressing them again would take long and save nothing. */
const isPacked = (name: string) => /\.(jpe?g|png|webp|gif|avif|heic|zip)$/i.test(name);

const streamOf = (content: FileContent): ReadableStream<Uint8Array> =>
  content instanceof ReadableStream ? content : new Blob([content as BlobPart]).stream();

/** Writes an archive into a file, piece by piece. */
export function writeArchive(file: WritableStream<Uint8Array>): ArchiveWriter {
  const zip = new ZipWriter(file);
  return {
    async add(name, content) {
      await zip.add(name, streamOf(content), { level: isPacked(name) ? 0 : 6 });
    },
    async finish() {
      await zip.close();
    },
  };
}

class SourceReader extends Reader<ReadableFile> {
  readonly #source: ReadableFile;
  constructor(source: ReadableFile) {
    super(source);
    this.#source = source;
    this.size = source.size;
  }
  override readUint8Array(from: number, length: number): Promise<Uint8Array> {
    return this.#source.read(from, Math.min(length, this.size - from));
  }
}

/** Opens an archive by the directory at its end. Rejects if there is none, as in an incomplete file. */
export async function readArchive(file: Blob | ReadableFile): Promise<Archive> {
  const reader = file instanceof Blob ? new BlobReader(file) : new SourceReader(file);
  const zip = new ZipReader(reader, { checkSignature: true });
  const entries = new Map<string, FileEntry>();
  for (const entry of await zip.getEntries())
    if (!entry.directory) entries.set(entry.filename, entry);

  function member(name: string): FileEntry {
    const entry = entries.get(name);
    if (!entry) throw new Error(`${name} is not in the archive`);
    return entry;
  }
  const archive: Archive = {
    members: new Map([...entries].map(([name, entry]) => [name, entry.uncompressedSize])),
    async pour(name, into) {
      await member(name).getData(into);
    },
    bytes: (name) => member(name).getData(new Uint8ArrayWriter()),
    text: async (name) => new TextDecoder().decode(await archive.bytes(name)),
    async check() {
      for (const name of entries.keys()) await archive.pour(name, new WritableStream());
    },
  };
  return archive;
}
