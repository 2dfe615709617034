import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import { parseSentence } from './sentence';

const wasm = fileURLToPath(import.meta.resolve('zxing-wasm/reader/zxing_reader.wasm'));
let isReady = false;

/** What a QR code in the picture says: so nothing but the whole picture gets the right answer. */
async function readPicture(base64: string): Promise<string> {
  if (!isReady) prepareZXingModule({ overrides: { wasmBinary: readFileSync(wasm).buffer } });
  isReady = true;
  const [code] = await readBarcodes(Buffer.from(base64, 'base64'), {
    formats: ['QRCode'],
    maxNumberOfSymbols: 1,
  });
  return code?.text ?? 'I see no code in this picture.';
}

/** What a model is given, whichever way it comes. */
export interface Heard {
  system: string;
  /** The person's last words. */
  words: string;
  /** Base64. */
  picture?: string;
  /** The names of those that are offered. */
  tools: string[];
  /** The results of the calls since then. */
  results: string[];
}
export interface Said {
  text: string;
  calls: { name: string; args: Record<string, unknown> }[];
}

/** The record at the start of a text, whatever follows it. */
function recordAt(text: string): Record<string, unknown> {
  for (let end = text.indexOf('}'); end >= 0; end = text.indexOf('}', end + 1))
    try {
      return JSON.parse(text.slice(0, end + 1));
    } catch {
      // This brace closed an inner record, so the search goes on.
    }
  return {};
}

/** `log_food {"food":"Oats","meal":0}`, or a name alone; only what is offered is called. */
const callsIn = (text: string, tools: string[]): Said['calls'] =>
  [...text.matchAll(/\b[a-z]+(?:_[a-z]+)+\b/g)].flatMap(({ 0: name, index }) => {
    const rest = text.slice(index + name.length).trimStart();
    return tools.includes(name) ? [{ name, args: rest.startsWith('{') ? recordAt(rest) : {} }] : [];
  });

const summaryIn = (system: string) => /^TODAY'S SUMMARY.*?(?=\n\n|$(?![^]))/ms.exec(system)?.[0];

/**
 * The one mind behind all stand-ins. It calls what it is told to, in words or by the code in a picture,
 * and repeats what that answered; else it says what it sees, or what it was told of today.
 */
export async function think({ system, words, picture, tools, results }: Heard): Promise<Said> {
  if (results.length) return { text: results.join('\n'), calls: [] };
  if (/^You are a food and water parser/.test(system))
    return { text: parseSentence(system, words), calls: [] };
  const seen = picture && (await readPicture(picture));
  const calls = callsIn(`${words}\n${seen ?? ''}`, tools);
  return { text: calls.length ? '' : (seen ?? summaryIn(system) ?? 'I see no picture.'), calls };
}
