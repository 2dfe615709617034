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
/** What a model may call, as it is told of it. */
export interface ToolOffer {
  name: string;
  description: string;
  parameters: Schema;
}
export interface ToolCall {
  /** Empty where the provider names none. */
  id: string;
  name: string;
  args: Record<string, unknown>;
}
/** What a model said. `turn` goes back to it as it came, once its calls are answered. */
export interface Reply {
  text: string;
  calls: ToolCall[];
  turn: unknown;
}
export interface Round {
  turn: unknown;
  results: { call: ToolCall; result: unknown }[];
}

/** A conversation that waits for the model's next words. */
export interface Question {
  system: string;
  messages: Message[];
  tools?: ToolOffer[];
  /** What it has called since, the first round first. */
  rounds?: Round[];
}

/** Who is asked, and by whom. */
export interface Access {
  provider: string;
  apiKey: string;
  /** The provider's usual one when empty. */
  model: string;
  /** Where an "OpenAI Compatible" one is found. */
  baseUrl: string;
}

export interface Provider<Answer> {
  /** Stands before the status of a refusal that gives no reason. */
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
