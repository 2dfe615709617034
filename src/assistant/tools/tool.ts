import type { Args } from '@/domain/assistant/arguments';
import type { Schema } from '../question';
import type { Turn } from '../turn';

export interface Tool {
  /** The description for the model. */
  description: string;
  parameters: Schema;
  /** Whether the tool is offered in a turn. Without this function it always is. */
  isOffered?(turn: Turn): boolean;
  /** Returns the result for the model. When it throws, the model gets the `error`. */
  run(args: Args, turn: Turn): object | Promise<object>;
}

const field = (type: string) => (description: string) => ({ type, description });
export const text = field('string');
export const number = field('number');
export const flag = field('boolean');

export const fields = (properties: Schema['properties'], ...required: string[]): Schema => ({
  type: 'object',
  properties,
  ...(required.length && { required }),
});

export const dateRange = fields(
  { from: text('Start date (YYYY-MM-DD)'), to: text('End date (YYYY-MM-DD)') },
  'from',
  'to',
);

export const hasPicture = ({ messages }: Turn) => messages.some(({ picture }) => picture);

/** Replaces an error by a message that tells the model what could not be done. */
export const orSay = <Value>(message: string, work: Promise<Value>): Promise<Value> =>
  work.catch((cause: unknown) => {
    throw new Error(message, { cause });
  });
