import type { Sentence } from '@/domain/text-key';

/** An error whose sentence is shown in place of the camera's picture. */
export class ScannerError extends Error {
  constructor(readonly said: Sentence) {
    super(said.key);
  }
}
