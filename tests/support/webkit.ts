import { spawn } from 'node:child_process';
import { createServer, type AddressInfo } from 'node:net';
import { pause } from '@/platform/pause';

/** The part of Playwright's `Page` that WebKit has here. */
export interface Tab {
  goto(url: string): Promise<unknown>;
  reload(): Promise<unknown>;
  evaluate(work: () => unknown): Promise<unknown>;
  waitForSelector(selector: string): Promise<unknown>;
  click(selector: string): Promise<unknown>;
  screenshot(): Promise<Buffer>;
  keyboard: { type(text: string): Promise<unknown> };
}

/**
 * Starts a screen that nobody sees, and a driver that opens the browser there. `cat` reads until this
 * process ends, however it ends. Then nothing of them is left.
 */
const START = `
  exec 3<&0
  Xvfb -displayfd 1 -screen 0 450x900x24 -nolisten tcp | {
    read -r display
    DISPLAY=:$display WebKitWebDriver --port=$0 &
    cat <&3
    kill 0
  }`;

const ENTER = '\uE007';
/** In milliseconds. Only a failure takes that long. */
const PATIENCE = 120_000;

/** Answers whether an element can be hit: it stands still, and nothing lies over it. */
const canBeHit = `
  const [element, answer] = arguments;
  element.scrollIntoViewIfNeeded();
  const place = () => element.getBoundingClientRect();
  const { x, y, width, height } = place();
  setTimeout(() => requestAnimationFrame(() => {
    const isStill = place().x === x && place().y === y;
    answer(isStill && element.contains(document.elementFromPoint(x + width / 2, y + height / 2)));
  }), 50);`;

async function freePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
}

/** The page may replace an element between two questions about it. Then it is looked for again. */
function ifReplaced(error: Error): boolean {
  if (/stale element|no such element/.test(error.message)) return false;
  throw error;
}

/** Repeats some work until its result is true. */
async function until(what: string, work: () => Promise<unknown>): Promise<void> {
  const end = Date.now() + PATIENCE;
  while (!(await work().catch(ifReplaced))) {
    if (Date.now() > end) throw new Error(`WebKit has waited in vain: ${what}`);
    await pause(100);
  }
}

/** Opens WebKit, which Safari is made of, in the small browser that comes with its driver. */
export async function openWebKit(): Promise<Tab & { close(): Promise<void> }> {
  const port = await freePort();
  const processes = spawn('sh', ['-c', START, String(port)], {
    detached: true,
    env: { ...process.env, LANG: 'en_US.UTF-8' },
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  const ended = new Promise((resolve) => processes.once('close', resolve));

  async function ask(method: string, path: string, body?: object) {
    const url = `http://127.0.0.1:${port}${path}`;
    const answer = await fetch(url, { method, body: JSON.stringify(body) });
    const { value } = await answer.json();
    if (!answer.ok) throw new Error(`WebKit: ${value.error}: ${value.message}`);
    return value;
  }
  await until('its driver', () => ask('GET', '/status').catch(() => false));
  const { sessionId } = await ask('POST', '/session', { capabilities: {} });
  const tell = (command: string, body: object = {}) =>
    ask('POST', `/session/${sessionId}/${command}`, body);
  await tell('window/rect', { width: 390, height: 844 });

  /** Finds elements by CSS or XPath, as Playwright does. */
  async function find(selector: string): Promise<object | undefined> {
    const using = selector.startsWith('//') ? 'xpath' : 'css selector';
    const [first] = await tell('elements', { using, value: selector });
    return first;
  }

  return {
    goto: (url) => tell('url', { url }),
    reload: () => tell('refresh'),
    evaluate: (work) => tell('execute/sync', { script: `return (${work})()`, args: [] }),
    waitForSelector: (selector) => until(selector, () => find(selector)),
    click: (selector) =>
      until(selector, async () => {
        const element = await find(selector);
        if (!element) return false;
        const hit = await tell('execute/async', { script: canBeHit, args: [element] });
        if (hit) await tell(`element/${Object.values(element)[0]}/click`);
        return hit;
      }),
    screenshot: async () =>
      Buffer.from(await ask('GET', `/session/${sessionId}/screenshot`), 'base64'),
    keyboard: {
      type: (text) => {
        const keys = [...text.replace('\n', ENTER)];
        const actions = keys.flatMap((value) => [
          { type: 'keyDown', value },
          { type: 'keyUp', value },
        ]);
        return tell('actions', { actions: [{ type: 'key', id: 'keyboard', actions }] });
      },
    },
    async close() {
      processes.stdin.end();
      await ended;
    },
  };
}
