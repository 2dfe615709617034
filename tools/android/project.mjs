import { spawnSync } from 'node:child_process';
import {
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const own = fileURLToPath(new URL('.', import.meta.url));
const capacitor = createRequire(import.meta.url).resolve('@capacitor/cli');

/**
 * Runs a command of Capacitor. Its own program refuses Node 20, though all of its code runs there.
 * And in a terminal it reports to its makers that it is used, so its output is caught.
 */
function capacitorIn(folder, command) {
  const code = `require(${JSON.stringify(capacitor)}).run()`;
  const { status, stdout, stderr } = spawnSync(
    process.execPath,
    ['-e', code, 'cap', command, 'android'],
    { cwd: folder, encoding: 'utf8', env: { ...process.env, CI: '1' } },
  );
  // Capacitor also says "[error]" and ends as if all were well.
  if (status !== 0 || /\[(error|fatal)\]/.test(stdout + stderr)) throw new Error(stdout + stderr);
}

/** How wide and high the mark's drawing is. */
const MARK = 512;

/**
 * Returns the app's mark as Android draws pictures. `size` is how much room there is for it, in its
 * own measure, and `share` how much of the drawing may be seen at most.
 */
function asAndroidPicture(svg, { dp, size, share = 1, colour }) {
  const stroke = /stroke-width="(\d+)"/.exec(svg)[1];
  const paths = [...svg.matchAll(/fill="(#\w+)"[^]*?\bd="([^"]+)"/g)].map(
    ([, fill, path]) => `        <path
            android:fillColor="${colour ?? fill}"
            android:pathData="${path}"
            android:strokeColor="${colour ?? fill}"
            android:strokeLineJoin="round"
            android:strokeWidth="${stroke}" />`,
  );
  const inset = (size - MARK * share) / 2;
  return `<?xml version="1.0" encoding="utf-8"?>
<vector xmlns:android="http://schemas.android.com/apk/res/android"
    android:width="${dp}dp"
    android:height="${dp}dp"
    android:viewportWidth="${size}"
    android:viewportHeight="${size}">
    <group
        android:scaleX="${share}"
        android:scaleY="${share}"
        android:translateX="${inset}"
        android:translateY="${inset}">
${paths.join('\n')}
    </group>
</vector>
`;
}

/** Makes room for the app's own pictures. */
function removeTemplatePictures(resources) {
  for (const name of readdirSync(resources))
    if (/^(drawable|mipmap)/.test(name)) rmSync(join(resources, name), { recursive: true });
}

/** A phone cuts a tile of 72 out of 108, in whatever shape its icons have. */
const ICON = { dp: 108, size: (MARK * 108) / 72, share: 0.84 };
const NOTIFICATION = { dp: 24, size: 400, colour: '#ffffff' };

function drawMark(resources) {
  const svg = readFileSync(join(own, '../mark.svg'), 'utf8');
  for (const [name, look] of [
    ['ic_launcher_foreground', ICON],
    ['mark', NOTIFICATION],
  ])
    writeFileSync(join(resources, 'drawable', `${name}.xml`), asAndroidPicture(svg, look));
  // Before Android 8 an icon is a plain picture.
  const plain = join(resources, 'mipmap-xxxhdpi');
  mkdirSync(plain, { recursive: true });
  copyFileSync(join(own, '../../public/icons/icon-192.png'), join(plain, 'ic_launcher.png'));
}

/**
 * Makes the folder `android` beside the page in `dist`, or puts the newer page and packages into it.
 * What somebody has added there, such as a key for signing, stays.
 */
export function makeProject(folder) {
  const project = join(folder, 'android');
  const isNew = !existsSync(project);
  try {
    capacitorIn(folder, isNew ? 'add' : 'sync');
  } catch (error) {
    // Otherwise the next try would take half a project for a whole one.
    if (isNew) rmSync(project, { recursive: true, force: true });
    throw error;
  }
  const app = join(project, 'app');
  const resources = join(app, 'src/main/res');
  if (isNew) {
    removeTemplatePictures(resources);
    const build = join(app, 'build.gradle');
    writeFileSync(build, `${readFileSync(build, 'utf8')}\napply from: 'zelvora.gradle'\n`);
  }
  // Nobody reads source maps on a phone, and only a server sends packed copies. Together they are
  // larger than the page itself.
  const page = join(app, 'src/main/assets/public');
  for (const file of readdirSync(page, { recursive: true }))
    if (/\.(map|br)$/.test(file)) rmSync(join(page, file));
  cpSync(join(own, 'app'), app, { recursive: true });
  drawMark(resources);
}
