// This runs before the page's own scripts. They then find a native shell and call it. `phone` is
// what the phone tells the page at the start: see `Start` in bridge.ts.

const socket = new WebSocket(`ws://${location.host}/_phone?key=${phone.key}`);
/**
 * A socket that is still connecting throws when something is sent, so early messages wait here and
 * leave in their order once it opens.
 */
const unsent = [];
const send = (message) => {
  const text = JSON.stringify(message);
  if (socket.readyState === WebSocket.CONNECTING) unsent.push(text);
  else socket.send(text);
};
socket.onopen = () => unsent.forEach((text) => socket.send(text));

/**
 * Callbacks by the id of their call. An answer carries the same id, so answers may arrive in any
 * order.
 */
const answers = new Map();
let last = 0;
const call = (plugin, method, options, answer) => {
  const id = String(++last);
  if (answer) answers.set(id, answer);
  send({ id, plugin, method, options });
  return id;
};

// Capacitor takes a window that has this object for Android.
window.androidBridge = {};
window.Capacitor = {
  PluginHeaders: phone.plugins,
  isNativePlatform: () => true,
  convertFileSrc: (uri) => uri.replace('file://', `${location.origin}/_capacitor_file_`),
  nativePromise: (plugin, method, options) =>
    new Promise((resolve, reject) => {
      const id = call(plugin, method, options, ({ data, error }) => {
        // A promise needs one answer, so its entry goes. `nativeCallback` leaves its entry in
        // place and can be answered repeatedly.
        answers.delete(id);
        if (error) reject(Object.assign(new window.Capacitor.Exception(error.message), error));
        else resolve(data);
      });
    }),
  nativeCallback: (plugin, method, options, callback) =>
    call(plugin, method, options, callback && (({ data }) => callback(data))),
};

// The phone keeps the page's local storage, so that it outlives the browser. After a reload the
// browser's copy is the newer one: the last changes may still be on their way.
if (sessionStorage.getItem('phone') !== phone.key) {
  // Runs in a new tab or after the phone has restarted, as the key differs then. It has to come
  // before the methods are replaced below, or each restored item would be sent back to the phone.
  localStorage.clear();
  for (const [key, value] of Object.entries(phone.storage)) localStorage.setItem(key, value);
  sessionStorage.setItem('phone', phone.key);
}
for (const change of ['setItem', 'removeItem', 'clear']) {
  const own = Storage.prototype[change];
  // Both storages share this prototype, hence the check for `localStorage`. The browser's method
  // goes first: if it throws, for example because the storage is full, the phone hears nothing.
  // `setItem('n', 1)` sends `['setItem', 'n', '1']`.
  Storage.prototype[change] = function (...values) {
    own.apply(this, values);
    if (this === localStorage) send({ storage: [change, ...values.map(String)] });
  };
}

let { surroundings } = phone;
/**
 * Getters read `surroundings` anew at each access, so replacing that object is enough to change
 * all three.
 */
const define = (target, name, get) => Object.defineProperty(target, name, { get });
define(navigator, 'onLine', () => surroundings.online);
define(document, 'hidden', () => !surroundings.visible);
define(document, 'visibilityState', () => (surroundings.visible ? 'visible' : 'hidden'));
const change = (next) => {
  const before = surroundings;
  // Set before the events, so that their listeners already read the new state.
  surroundings = next;
  if (next.online !== before.online)
    window.dispatchEvent(new Event(next.online ? 'online' : 'offline'));
  if (next.visible !== before.visible) document.dispatchEvent(new Event('visibilitychange'));
};

let tab = null;
/**
 * Shows one tab at a time. Without an address it only closes the last one.
 */
const browse = (url) => {
  tab?.close();
  tab = url && window.open(url);
};

/**
 * Shown when the connection ends, unless a `left` message has brought a better reason before.
 */
let left = 'The phone is off.';
socket.onclose = () => {
  const dialog = document.createElement('dialog');
  dialog.style = 'font: 16px/3 system-ui; text-align: center; border: 0; border-radius: 16px';
  const again = document.createElement('button');
  again.textContent = 'Open it here';
  again.style = 'display: block; margin: auto; font: inherit; padding: 0 16px';
  again.onclick = () => location.reload();
  dialog.append(left, again);
  // Keeps Escape from closing the dialog, since the page can't reach the phone any more.
  dialog.oncancel = (event) => event.preventDefault();
  document.documentElement.append(dialog);
  dialog.showModal();
};

socket.onmessage = ({ data }) => {
  const message = JSON.parse(data);
  if ('id' in message) answers.get(message.id)?.(message);
  else if ('surroundings' in message) change(message.surroundings);
  else if ('browser' in message) browse(message.browser);
  else if ('left' in message) left = message.left;
};
