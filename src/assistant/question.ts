import type { Services } from '@/domain/services';

export interface Picture {
  mimeType: string;
  base64: string;
}
export interface Message {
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
/** A reply of the model. With the results of its calls `turn` is sent back unchanged. */
export interface Reply {
  text: string;
  /** The model had more to say than it may at once. */
  isCut?: boolean;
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
  messages: Message[];
  tools?: ToolOffer[];
  /** The calls since the last message, and their results. */
  rounds?: Round[];
}

/** How to reach a model. */
export interface Access {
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
    access: Access,
    question: Question,
    services: Services,
  ): { url: string; headers: Record<string, string>; body: object };
  read(answer: Answer): Reply;
}

export const MOST_WORDS = 4096;

export const joined = (parts: readonly { text?: string }[] = []) =>
  parts.flatMap(({ text }) => text ?? []).join('\n');
