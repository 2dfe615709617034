import type { Archive } from '@/domain/archive';
import type { Item } from '@/domain/food-ref';
import { fileSize, pageUrl } from '@/platform/files';
import { writeFile } from '@/platform/large-files';
import { IMAGES_FOLDER } from './format';

/**
 * Brings the pictures of a backup back to this phone. Each gets a file name that no other picture
 * has. The name is the same at every try, and the file is where the sync will look for it.
 */
export class BroughtPictures {
  readonly #archive: Archive;
  readonly #prefix: string;
  readonly #addresses = new Map<string, Promise<string>>();

  constructor(archive: Archive, exportedAt: number) {
    this.#archive = archive;
    this.#prefix = `uploads/img_${String(exportedAt).padStart(13, '0')}_`;
  }

  /**
   * Returns a record with the addresses that its pictures have on this phone. Pictures that the
   * backup lacks are left out.
   */
  async bring<Row extends object>(row: Row): Promise<Row> {
    const { imgUrl, img_url, items, _splitItems } = row as Row & {
      imgUrl?: unknown;
      img_url?: unknown;
      items?: Item[];
      _splitItems?: Item[];
    };
    const address = imgUrl || img_url;
    const lists = { items, _splitItems };
    const brought: Record<string, unknown> = {};
    if (typeof address === 'string') brought.imgUrl = brought.img_url = await this.address(address);
    for (const [name, list] of Object.entries(lists))
      if (Array.isArray(list)) brought[name] = await this.bringAll(list.filter(Boolean));
    return { ...row, ...brought };
  }

  async bringAll<Row extends object>(rows: Row[]): Promise<Row[]> {
    const brought: Row[] = [];
    for (const row of rows) brought.push(await this.bring(row));
    return brought;
  }

  /**
   * Writes a picture of the backup to this phone and returns its address. Any other address stays
   * as it is.
   */
  address(member: string): Promise<string> {
    if (!member.startsWith(IMAGES_FOLDER)) return Promise.resolve(member);
    const known = this.#addresses.get(member) ?? this.#write(member);
    this.#addresses.set(member, known);
    return known;
  }

  async #write(member: string): Promise<string> {
    const size = this.#archive.members.get(member);
    if (size === undefined) return '';
    const path = this.#prefix + member.slice(IMAGES_FOLDER.length).replace(/[^\w.]/g, '_');
    const there = await fileSize(path).catch(() => -1);
    if (there !== size) await this.#archive.pour(member, writeFile(path));
    return pageUrl(path);
  }
}
