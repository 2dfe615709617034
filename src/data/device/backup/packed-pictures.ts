import { portableAssetUrl, resolveAssetUrl } from '@/app/runtime';
import type { ArchiveWriter } from '@/domain/archive';
import { HEAD, pictureKind } from '@/domain/picture-kind';
import { fileOf } from '@/platform/data-url';
import { ownPathOf } from '@/platform/files';
import { openFile } from '@/platform/large-files';
import { IMAGES } from './format';

const SLOW = 10_000;

const endingOf = (name: string) => /\.([a-z0-9]+)(?:\?|$)/i.exec(name)?.[1] ?? 'jpg';

/** The pictures of a backup, each put into its archive once, by the address under which it shows. */
export class PackedPictures {
  readonly #archive: ArchiveWriter;
  readonly #members = new Map<string, string | null>();
  readonly #outside = new Set<string>();
  /** Without a line each of thousands of pictures would be waited for. */
  readonly #silent = new Set<string>();

  constructor(archive: ArchiveWriter) {
    this.#archive = archive;
  }

  /** The member that holds a picture; its own address where it can't be read just now. */
  async pack(address: string, name: string): Promise<string> {
    const url = resolveAssetUrl(address);
    if (!this.#members.has(url)) this.#members.set(url, await this.#add(url, name));
    return this.#members.get(url) ?? portableAssetUrl(address);
  }

  /** The same for an entry, whose picture is most often that of its food; one from outside stays there. */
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
    const member = `${IMAGES}${name}.${found.ending}`;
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
    // A page may come in place of a picture.
    const ending = pictureKind(String.fromCharCode(...bytes.subarray(0, HEAD)));
    return ending ? { ending, bytes } : null;
  }
}
