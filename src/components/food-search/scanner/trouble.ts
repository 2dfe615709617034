import type { Sentence } from '@/domain/text-key';

/** Its sentence is what the person reads where the camera's picture would be. */
export class Trouble extends Error {
  constructor(readonly said: Sentence) {
    super(said.key);
  }
}
