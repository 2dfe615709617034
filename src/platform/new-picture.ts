import { pictureKind } from '@/domain/picture-kind';
import { uploadName } from '@/domain/upload-name';
import { now } from './clock';
import { newUuid } from './random';

/**
 * Returns the name that a new picture keeps on every server, or undefined if browsers can't show it.
 * `head` has its first bytes; see `pictureKind`.
 */
export function nameForPicture(head: string): string | undefined {
  const kind = pictureKind(head);
  const random = newUuid().replaceAll('-', '').slice(-16);
  return kind && uploadName(kind, now().getTime(), random);
}
