import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import { parseSentence } from './sentence';

const wasm = fileURLToPath(import.meta.resolve('zxing-wasm/reader/zxing_reader.wasm'));
let isReady = false;

/** Returns the text of the QR code in a picture. A picture that was damaged on its way has none. */
async function readPicture(base64: string): Promise<string> {
  if (!isReady) prepareZXingModule({ overrides: { wasmBinary: readFileSync(wasm).buffer } });
  isReady = true;
  const [code] = await readBarcodes(Buffer.from(base64, 'base64'), {
    formats: ['QRCode'],
    maxNumberOfSymbols: 1,
  });
  return code?.text ?? 'I see no code in this picture.';
}

/** What a model is asked, in the same form for all interfaces. */
export interface ModelQuestion {
  system: string;
  /** The person's last words. */
  words: string;
  /** Base64. */
  picture?: string;
  /** The names of the tools that are offered. */
  tools: string[];
  /** The results of the calls since these words. */
  results: string[];
}
export interface ModelAnswer {
  text: string;
  calls: { name: string; args: Record<string, unknown> }[];
}

/** Returns the JSON object at the start of a text, whatever follows it. */
function recordAt(text: string): Record<string, unknown> {
  for (let end = text.indexOf('}'); end >= 0; end = text.indexOf('}', end + 1))
    try {
      return JSON.parse(text.slice(0, end + 1));
    } catch {
      // This brace closed an inner record, so the search goes on.
    }
  return {};
}

/**
 * Finds calls such as `log_food {"food":"Oats","meal":0}`, or a name alone. Only tools that are
 * offered are called.
 */
const callsIn = (text: string, tools: string[]): ModelAnswer['calls'] =>
  [...text.matchAll(/\b[a-z]+(?:_[a-z]+)+\b/g)].flatMap(({ 0: name, index }) => {
    const rest = text.slice(index + name.length).trimStart();
    return tools.includes(name) ? [{ name, args: rest.startsWith('{') ? recordAt(rest) : {} }] : [];
  });

const summaryIn = (system: string) => /^TODAY'S SUMMARY.*?(?=\n\n|$(?![^]))/ms.exec(system)?.[0];

/**
 * Answers for all models. It makes the calls that the person's words or the code in the picture ask
 * for, and repeats their results. Otherwise it says what it sees, or what it was told about today.
 */
export async function think({
  system,
  words,
  picture,
  tools,
  results,
}: ModelQuestion): Promise<ModelAnswer> {
  if (results.length) return { text: results.join('\n'), calls: [] };
  if (/^You are a food and water parser/.test(system))
    return { text: parseSentence(system, words), calls: [] };
  const seen = picture && (await readPicture(picture));
  const calls = callsIn(`${words}\n${seen ?? ''}`, tools);
  return { text: calls.length ? '' : (seen ?? summaryIn(system) ?? 'I see no picture.'), calls };
}
