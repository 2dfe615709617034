import { portableAssetUrl, resolveAssetUrl } from '@/app/runtime';
import type { ArchiveWriter } from '@/domain/archive';
import { HEAD_LENGTH, pictureKind } from '@/domain/picture-kind';
import { fileOf } from '@/platform/data-url';
import { ownPathOf } from '@/platform/files';
import { openFile } from '@/platform/large-files';
import { IMAGES_FOLDER } from './format';

const SLOW = 10_000;

const endingOf = (name: string) => /\.([a-z0-9]+)(?:\?|$)/i.exec(name)?.[1] ?? 'jpg';

/** Puts the pictures of a backup into its archive, each of them once. */
export class PackedPictures {
  readonly #archive: ArchiveWriter;
  readonly #members = new Map<string, string | null>();
  readonly #outside = new Set<string>();
  /** Servers that didn't answer. Without them the backup would wait for each of thousands of pictures. */
  readonly #silent = new Set<string>();

  constructor(archive: ArchiveWriter) {
    this.#archive = archive;
  }

  /**
   * Puts a picture into the archive and returns its name there. Returns the picture's own address
   * if it can't be read.
   */
  async pack(address: string, name: string): Promise<string> {
    const url = resolveAssetUrl(address);
    if (!this.#members.has(url)) this.#members.set(url, await this.#add(url, name));
    return this.#members.get(url) ?? portableAssetUrl(address);
  }

  /**
   * Puts the picture of an entry into the archive, which is most often that of its food. Pictures
   * from elsewhere on the internet aren't packed, so their address is returned.
   */
  async packOwn(address: string): Promise<string> {
    const url = resolveAssetUrl(address);
    if (!this.#members.has(url) && !this.#outside.has(url)) {
      const isHere = url.startsWith('data:') || (await ownPathOf(url));
      if (!isHere) this.#outside.add(url);
    }
    return this.#outside.has(url) ? address : this.pack(address, `entry-${this.#members.size + 1}`);
  }

  async #add(url: string, name: string): Promise<string | null> {
    const found = await this.#read(url).catch(() => null);
    if (!found) return null;
    const member = `${IMAGES_FOLDER}${name}.${found.ending}`;
    await this.#archive.add(member, found.bytes);
    return member;
  }

  async #read(url: string) {
    if (url.startsWith('data:')) {
      const ending = /^data:image\/([a-z]+)[^,]*;base64,/i.exec(url)?.[1];
      return ending ? { ending, bytes: fileOf(url) } : null;
    }
    const path = await ownPathOf(url);
    const file = path && (await openFile(path).catch(() => null));
    if (file) return { ending: endingOf(path), bytes: await file.read(0, file.size) };
    const { origin } = new URL(url, location.href);
    if (this.#silent.has(origin)) return null;
    const answer = await fetch(url, { signal: AbortSignal.timeout(SLOW) }).catch(() => null);
    if (!answer) this.#silent.add(origin);
    if (!answer?.ok) return null;
    const bytes = new Uint8Array(await answer.arrayBuffer());
    // The server may have sent a web page in place of a picture.
    const ending = pictureKind(String.fromCharCode(...bytes.subarray(0, HEAD_LENGTH)));
    return ending ? { ending, bytes } : null;
  }
}
