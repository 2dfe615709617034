import { createHash } from 'node:crypto';
import type { Plugin, Rolldown } from 'vite';

type Modules = Pick<Rolldown.PluginContext, 'getModuleInfo'>;

/**
 * The diary is the first screen. Its parts follow each other so quickly that they share a
 * stylesheet.
 */
const FIRST = /\/src\/(main\.ts|components\/diary\/)/;

/** Returns whether the diary needs a module from the beginning. */
function isFirst(id: string, modules: Modules, seen = new Set<string>()): boolean {
  if (FIRST.test(id)) return true;
  if (seen.has(id)) return false;
  seen.add(id);
  return !!modules.getModuleInfo(id)?.importers.some((one) => isFirst(one, modules, seen));
}

/**
 * Returns the rules of a stylesheet, each as it is written. A rule with others inside, such as
 * `@media`, counts as one.
 */
function rulesOf(css: string): string[] {
  const rules: string[] = [];
  let [from, depth] = [0, 0];
  for (const { 0: sign, index } of css.matchAll(/"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|[{};]/g)) {
    if (sign === '{') depth += 1;
    if (sign === '}') depth -= 1;
    if (depth || !/[};]/.test(sign)) continue;
    rules.push(css.slice(from, index + 1));
    from = index + 1;
  }
  return rules;
}

const SCOPE = /svelte-[a-z0-9]+/g;

/**
 * Splits the stylesheet in two: what the first screen needs, and the rest, which nobody waits for.
 * The page shows no other screen before the rest is there.
 */
export function stylesheets(): Plugin {
  const scopes = new Map<string, Set<string>>();
  return {
    name: 'zelvora:stylesheets',
    apply: 'build',
    enforce: 'post',
    transform: {
      order: 'pre',
      handler(code, id) {
        if (/type=style/.test(id)) scopes.set(id, new Set(code.match(SCOPE)));
      },
    },
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        const files = Object.values(bundle).filter((file) => file.type === 'asset');
        const page = files.find(({ fileName }) => fileName === 'index.html');
        const sheet = files.find(({ fileName }) => /^assets\/.*\.css$/.test(fileName));
        if (!page || !sheet) return;
        const early = new Set<string>();
        for (const [id, names] of scopes)
          if (isFirst(id, this)) names.forEach((name) => early.add(name));
        const isLater = (rule: string) => {
          const names = rule.match(SCOPE);
          return !!names && !names.some((name) => early.has(name));
        };
        const rules = rulesOf(String(sheet.source));
        const later = rules.filter(isLater).join('');
        const name = `assets/later-${createHash('sha256').update(later).digest('hex').slice(0, 8)}.css`;
        this.emitFile({ type: 'asset', fileName: name, source: later });
        sheet.source = rules.filter((rule) => !isLater(rule)).join('');
        const html = String(page.source);
        const [link = ''] = html.match(new RegExp(`<link [^>]*${sheet.fileName}[^>]*>`)) ?? [];
        const late = `<link rel="stylesheet" data-later="./${name}" media="print" />`;
        page.source = html
          .replace(link, '')
          .replace('</body>', `  ${link}\n    ${late}\n  </body>`);
      },
    },
  };
}
