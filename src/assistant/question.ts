import type { Services } from '@/domain/services';

export interface Picture {
  mimeType: string;
  base64: string;
}
export interface ModelMessage {
  role: 'user' | 'assistant';
  text: string;
  picture?: Picture;
}

/** A JSON schema. */
export interface Schema {
  type: 'object';
  properties: Record<string, unknown>;
  required?: string[];
}
/** The description of a tool for the model. */
export interface ToolOffer {
  name: string;
  description: string;
  parameters: Schema;
}
export interface ToolCall {
  /** Empty where the provider gives no ids. */
  id: string;
  name: string;
  args: Record<string, unknown>;
}
/**
 * A reply of the model. `turn` has to be sent back unchanged, together with the results of the
 * calls.
 */
export interface Reply {
  text: string;
  /** The model had more to say than it may at once. */
  isCut?: boolean;
  /** The model doesn't want to answer. It may say why in `text`. */
  isRefusal?: boolean;
  calls: ToolCall[];
  turn: unknown;
}
export interface Round {
  turn: unknown;
  results: { call: ToolCall; result: unknown }[];
}

/** What a model is asked: the conversation so far, and the tools that it may call. */
export interface Question {
  system: string;
  messages: ModelMessage[];
  tools?: ToolOffer[];
  /** The calls since the last message, and their results. */
  rounds?: Round[];
}

/** How to reach a model. */
export interface ModelAccess {
  provider: string;
  apiKey: string;
  /** Empty for the provider's default. */
  model: string;
  /** The address of an "OpenAI Compatible" provider. */
  baseUrl: string;
}

export interface ModelProvider<Answer> {
  /** The provider's name in error messages. */
  name: string;
  call(
    access: ModelAccess,
    question: Question,
    services: Services,
  ): { url: string; headers: Record<string, string>; body: object };
  read(answer: Answer): Reply;
}

export const MOST_TOKENS = 4096;

export const joinedText = (parts: readonly { text?: string }[] = []) =>
  parts.flatMap(({ text }) => text ?? []).join('\n');
