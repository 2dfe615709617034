/*
 * Answers the app's file calls with Node's file functions, inside the phone's folder. pathOf turns
 * the path and directory of a call into an absolute path on the phone, and device.file turns that
 * into one on this machine. #existing or #writable checks it before the work is done. Results name
 * files by their address on the phone, which uriOf builds.
 */
import * as fs from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { Device } from '../device';
import { Plugin } from '../plugin';

interface Place {
  path: string;
  directory?: string;
}
interface Content {
  /** If this is missing, the content is base64. */
  encoding?: BufferEncoding;
}
interface Written extends Place, Content {
  data: string;
  recursive?: boolean;
}

/** The phone's folders. Their addresses begin at the phone, not at this machine: `file:///files/…` */
export class Filesystem extends Plugin {
  readonly name = 'Filesystem';

  constructor(device: Device) {
    super(device);
    // These have to exist from the start, because #writable refuses a file whose parent is missing
    // unless the call is recursive.
    for (const folder of Object.values(FOLDERS))
      fs.mkdirSync(device.file(folder), { recursive: true });
  }

  readonly methods = {
    readFile: (options: Place & Content & { offset?: number; length?: number }) => {
      const content = fs.readFileSync(this.#existing(options));
      const { offset = 0, length = content.length } = options;
      // Offset and length count bytes, not characters. A part that reaches past the end is just
      // shorter: of ten bytes, offset 8 and length 5 give the last two.
      const data = content.subarray(offset, offset + length).toString(options.encoding ?? 'base64');
      return { data };
    },

    writeFile: (options: Written) => {
      fs.writeFileSync(this.#writable(options), options.data, options.encoding ?? 'base64');
      return { uri: uriOf(pathOf(options)) };
    },

    appendFile: (options: Written) => {
      fs.appendFileSync(this.#writable(options), options.data, options.encoding ?? 'base64');
    },

    deleteFile: (options: Place) => fs.unlinkSync(this.#existing(options)),

    mkdir: (options: Place & { recursive?: boolean }) => {
      const folder = this.#writable(options);
      if (fs.existsSync(folder))
        throw failure(10, `Directory at '${options.path}' already exists, cannot be overwritten.`);
      // If the call is recursive, #writable has already made the parents, so only the last folder
      // remains.
      fs.mkdirSync(folder);
    },

    rmdir: (options: Place & { recursive?: boolean }) => {
      const folder = this.#existing(options);
      if (!options.recursive && fs.readdirSync(folder).length)
        throw failure(12, 'Cannot delete directory with children');
      // Node's rmSync refuses even an empty folder without this option, so the check above has to
      // protect the children.
      fs.rmSync(folder, { recursive: true });
    },

    readdir: (options: Place) => {
      const names = fs.readdirSync(this.#existing(options)).sort();
      return { files: names.map((name) => this.#info(join(pathOf(options), name))) };
    },

    stat: (options: Place) => {
      // Called only for its check, so that a missing file fails with the plugin's code and not
      // with Node's.
      this.#existing(options);
      return this.#info(pathOf(options));
    },

    getUri: (options: Place) => ({ uri: uriOf(pathOf(options)) }),

    rename: (options: FromTo) => {
      const [from, to] = fromTo(options);
      fs.renameSync(this.#existing(from), this.#writable(to));
    },

    copy: (options: FromTo) => {
      const [from, to] = fromTo(options);
      fs.cpSync(this.#existing(from), this.#writable(to), { recursive: true });
      return { uri: uriOf(pathOf(to)) };
    },
  };

  #existing(place: Place): string {
    const file = this.device.file(pathOf(place));
    if (!fs.existsSync(file)) throw failure(8, `File at '${place.path}' does not exist.`);
    return file;
  }

  #writable(place: Place & { recursive?: boolean }): string {
    const file = this.device.file(pathOf(place));
    if (place.recursive) fs.mkdirSync(dirname(file), { recursive: true });
    if (!fs.existsSync(dirname(file))) throw failure(11, 'Missing parent directory');
    return file;
  }

  #info(path: string) {
    const stats = fs.statSync(this.device.file(path));
    return {
      name: basename(path),
      type: stats.isDirectory() ? 'directory' : 'file',
      size: stats.size,
      mtime: Math.round(stats.mtimeMs),
      ctime: Math.round(stats.birthtimeMs),
      uri: uriOf(path),
    };
  }
}

interface FromTo {
  from: string;
  to: string;
  directory?: string;
  toDirectory?: string;
}
/**
 * Without toDirectory the target is in the same directory as the source.
 */
const fromTo = ({ from, to, directory, toDirectory = directory }: FromTo): [Place, Place] => [
  { path: from, directory },
  { path: to, directory: toDirectory },
];

const FOLDERS: Record<string, string> = {
  DATA: 'files',
  DOCUMENTS: 'documents',
  CACHE: 'cache',
  EXTERNAL_STORAGE: 'shared',
};

/** Returns the path of a file on the phone. Without a directory, `path` is a whole address. */
function pathOf({ path, directory }: Place): string {
  // join resolves ".." and stops at the root: DATA with "a/b.txt" gives /files/a/b.txt, and with
  // "../../top" it gives /top.
  if (directory) return join('/', FOLDERS[directory] ?? directory.toLowerCase(), path);
  return path.startsWith('file://')
    ? decodeURIComponent(path.slice('file://'.length))
    : join('/', path);
}
const uriOf = (path: string) => `file://${path.split('/').map(encodeURIComponent).join('/')}`;

/**
 * The number is padded to four digits, so 8 becomes OS-PLUG-FILE-0008.
 */
const failure = (number: number, message: string) =>
  Object.assign(new Error(message), { code: `OS-PLUG-FILE-${String(number).padStart(4, '0')}` });
