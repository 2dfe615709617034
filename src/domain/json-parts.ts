const AT_ONCE = 200;

/** Indents all lines of a text but the first. */
const indented = (text: string, margin: string) => text.replaceAll('\n', `\n${margin}`);

function* listParts(rows: readonly unknown[], margin: string): Generator<string> {
  if (!rows.length) return yield '[]';
  for (let at = 0; at < rows.length; at += AT_ONCE) {
    const text = JSON.stringify(rows.slice(at, at + AT_ONCE), null, 2).slice(1, -2);
    yield (at ? ',' : '[') + indented(text, margin);
  }
  yield `\n${margin}]`;
}

/**
 * Writes a list, or an object with long lists, like `JSON.stringify(value, null, 2)`, but in parts,
 * because ten years of days would be a text of many megabytes.
 */
export function* jsonParts(value: readonly unknown[] | object): Generator<string> {
  if (Array.isArray(value)) return yield* listParts(value, '');
  let sign = '{';
  for (const [name, member] of Object.entries(value)) {
    yield `${sign}\n  ${JSON.stringify(name)}: `;
    sign = ',';
    if (Array.isArray(member)) yield* listParts(member, '  ');
    else yield indented(JSON.stringify(member, null, 2), '  ');
  }
  yield sign === '{' ? '{}' : '\n}';
}
